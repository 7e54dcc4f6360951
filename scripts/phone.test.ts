import { execFileSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'

const clone = mkdtempSync(join(tmpdir(), 'brixholm-phone-'))
const read = (path: string) => readFileSync(join(clone, path), 'utf8')
const pushService = JSON.stringify({ project_info: { project_number: '123456789012' } })

/** A clone with a build of one page, so that the developer's own projects stay as they are. */
beforeAll(() => {
  const copied = ['scripts', 'phone', 'dist', 'package-lock.json']
  for (const name of readdirSync('.').filter((name) => !name.startsWith('.') && !copied.includes(name)))
    symlinkSync(join(process.cwd(), name), join(clone, name))
  cpSync('scripts', join(clone, 'scripts'), { recursive: true })
  // A clone that installs newer packages would empty the folder of the developer.
  cpSync('package-lock.json', join(clone, 'package-lock.json'))
  utimesSync(join(clone, 'package-lock.json'), 0, 0)
  mkdirSync(join(clone, 'phone'))
  for (const name of ['icon.svg', 'native.json', 'PrivacyInfo.xcprivacy']) cpSync(join('phone', name), join(clone, 'phone', name))
  writeFileSync(join(clone, 'phone/google-services.json'), pushService)
  mkdirSync(join(clone, 'dist/app'), { recursive: true })
  mkdirSync(join(clone, 'dist/server'))
  cpSync('app/index.html', join(clone, 'dist/app/index.html'))
  writeFileSync(join(clone, 'dist/app/main.js.br'), '')
  writeFileSync(join(clone, 'dist/server/main.js'), '')
  const env = { ...process.env, PUBLIC_URL: 'https://firm.example/', IOS_APP_ID: 'TEAM123456.app.brixholm' }
  execFileSync(process.execPath, ['scripts/phone.mjs'], { cwd: clone, env, stdio: 'pipe' })
})

afterAll(() => rmSync(clone, { recursive: true, force: true }))

it('makes a project for Android with name, build, permissions and links', () => {
  const manifest = read('phone/android/app/src/main/AndroidManifest.xml')
  expect(manifest).toMatch(/versionCode="\d{4,}"/)
  expect(manifest).toContain('android:allowBackup="false"')
  expect([...manifest.matchAll(/"android\.permission\.(\w+)"/g)].map(([, name]) => name)).toEqual(
    expect.arrayContaining(['CAMERA', 'ACCESS_FINE_LOCATION', 'FOREGROUND_SERVICE_LOCATION', 'POST_NOTIFICATIONS', 'READ_CONTACTS']),
  )
  expect(manifest).toContain('<data android:scheme="https" android:host="firm.example" />')
  expect(manifest).toContain('<data android:path="/privacy-policy" />')
  expect(read('phone/android/app/src/main/res/values/strings.xml')).toContain('<string name="app_name">Brixholm</string>')
  expect(read('phone/android/variables.gradle')).toContain('minSdkVersion = 26')
  expect(read('phone/android/variables.gradle')).toContain('targetSdkVersion = 36')
  expect(read('phone/android/app/google-services.json')).toBe(pushService)
})

it('makes a project for iOS with the same', () => {
  const info = read('phone/ios/App/App/Info.plist')
  expect(info).toMatch(/<key>CFBundleDisplayName<\/key>\s*<string>Brixholm</)
  expect(info).toMatch(/<key>CFBundleVersion<\/key>\s*<string>\d{4,}</)
  expect(info).toMatch(/<key>NSLocationAlwaysAndWhenInUseUsageDescription<\/key>\s*<string>While you are on duty/)
  expect(read('phone/ios/App/App/App.entitlements')).toContain('applinks:firm.example')
  expect(read('phone/ios/App/App.xcodeproj/project.pbxproj')).toContain('DEVELOPMENT_TEAM = TEAM123456;')
  expect(read('phone/ios/App/CapApp-SPM/Package.swift')).toContain('CapacitorPushNotifications')
})

it('packs the privacy manifest into the app for iOS', () => {
  expect(read('phone/ios/App/App/PrivacyInfo.xcprivacy')).toMatch(/CategoryFileTimestamp<\/string>.*?<string>C617\.1</s)
  const project = read('phone/ios/App/App.xcodeproj/project.pbxproj')
  const fileId = /(\w+) \/\* [^*]* \*\/ = \{isa = PBXFileReference;[^}]* path = PrivacyInfo\.xcprivacy;/.exec(project)![1]
  const packedId = new RegExp(`(\\w+) /\\* [^*]* \\*/ = \\{isa = PBXBuildFile; fileRef = ${fileId} `).exec(project)![1]
  expect(/isa = PBXResourcesBuildPhase;[^}]*/.exec(project)![0]).toContain(packedId)
  expect(/isa = PBXGroup;[^}]*AppDelegate[^}]*/.exec(project)![0]).toContain(fileId)
})

it.each(['phone/android/app/src/main/assets/public', 'phone/ios/App/App/public'])('lays an app into %s that knows its server', (app) => {
  expect(JSON.parse(read(`${app}/phone.json`))).toEqual({ webServerBaseUrl: 'https://firm.example', appId: '123456789012' })
  const page = read(`${app}/index.html`)
  expect(page).toContain("connect-src 'self' https://firm.example;")
  expect(page).toContain("default-src 'self'")
  // The first one says nothing about where forms go.
  expect(page).toContain("form-action 'self'")
  expect(page).not.toContain('/config.json')
  expect(readdirSync(join(clone, app)).filter((name) => name.endsWith('.br'))).toEqual([])
})
