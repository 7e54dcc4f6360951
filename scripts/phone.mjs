// Makes the two projects of the phone app, phone/android and phone/ios, from the built app. Both are made anew each time:
// what shall stay in them belongs into the folder phone, or into the scripts here.
import { execFileSync } from 'node:child_process'
import { cpSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { setUpAndroid } from './phone/android.mjs'
import { change } from './phone/change.mjs'
import { setUpIos } from './phone/ios.mjs'
import { ensureBuilt, ensureInstalled, fail, loadSettings, root, run } from './project.mjs'

const inRoot = (...names) => join(root, ...names)
const textOf = (...names) => readFileSync(inRoot(...names), 'utf8')

loadSettings()
ensureInstalled()
const build = await ensureBuilt()
if (build.code !== 0) fail(build.output)

const address = process.env.PUBLIC_URL || 'http://localhost:3000'
if (!/^https?:\/\/[^\s/]/.test(address)) fail('PUBLIC_URL cannot be used. It looks like this: https://firm.example')
const server = new URL(address)
const pushService = inRoot('phone', 'google-services.json')
const shell = {
  ...JSON.parse(textOf('phone', 'native.json')),
  version: JSON.parse(textOf('package.json')).version,
  buildNumber: /appVersion: '(\d+)'/.exec(textOf('app', 'shell', 'config.ts'))?.[1] ?? fail('app/shell/config.ts names no build.'),
  server,
  pushService: existsSync(pushService) ? pushService : undefined,
}

const nodeForCapacitor = dirname(findNodeForCapacitor())
await makeEmptyProjects()
copyApp()
await capacitor('sync')
await setUpAndroid(inRoot('phone', 'android'), shell)
await setUpIos(inRoot('phone', 'ios', 'App'), shell)

console.log(`Build ${shell.buildNumber} of the phone app lies in phone/android and phone/ios. Its server is ${server.origin}.`)
if (server.protocol !== 'https:') console.log('Phones need a server with https: set PUBLIC_URL before you give the app to others.')
if (!shell.pushService) console.log('Without phone/google-services.json phones with Android get no push messages.')

/** While there is no app to copy, Capacitor lays out the projects and stops. For iOS it can do no more in this step. */
async function makeEmptyProjects() {
  for (const folder of ['phone/android', 'phone/ios', 'dist/phone']) rmSync(inRoot(folder), { recursive: true, force: true })
  await Promise.all([capacitor('add', 'android'), capacitor('add', 'ios', '--packagemanager', 'SPM')])
}

async function capacitor(...args) {
  const { code, output } = await run('cap', args, { env: { PATH: [nodeForCapacitor, process.env.PATH].join(delimiter) } })
  if (code !== 0) fail(output)
}

/** Capacitor's command needs a newer Node.js than Brixholm. npm fetches one, once, which nothing else on the machine uses. */
function findNodeForCapacitor() {
  const needed = 22
  if (Number.parseInt(process.versions.node, 10) >= needed) return process.execPath
  try {
    const args = ['--yes', `--package=node@${needed}`, '--', 'node', '-p', 'process.execPath']
    return execFileSync('npx', args, { encoding: 'utf8', shell: process.platform === 'win32' }).trim()
  } catch {
    fail(
      `The phone app is made with Node.js ${needed}, which could not be fetched. Connect this machine to the internet, or install Node.js ${needed}.`,
    )
  }
}

/** The built app as phones carry it: it knows its server, and its page brings the policy that browsers get from there. */
function copyApp() {
  const copy = inRoot('dist', 'phone')
  cpSync(inRoot('dist', 'app'), copy, { recursive: true, filter: (name) => !name.endsWith('.br') })
  const appId = shell.pushService && JSON.parse(readFileSync(shell.pushService, 'utf8')).project_info.project_number
  writeFileSync(join(copy, 'phone.json'), JSON.stringify({ webServerBaseUrl: server.origin, appId }))
  change(join(copy, 'index.html'), [
    [/ *<link rel="preload"[^>]*"\/config\.json"[^>]*>\n/, ''],
    ['<meta charset="utf-8" />', `$&\n    <meta http-equiv="Content-Security-Policy" content="${pagePolicy()}" />`],
  ])
}

/** Scripts come with the app alone. Which maps and videos there are is told by the server, when the app runs. */
function pagePolicy() {
  const positions = process.env.GPS_SERVER_URL ? [new URL(process.env.GPS_SERVER_URL).origin] : []
  return [
    "default-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob: https:",
    "font-src 'self' data:",
    "frame-src 'self' https:",
    ["connect-src 'self'", server.origin, ...positions].join(' '),
    "worker-src 'self' blob:",
    "object-src 'none'",
    "form-action 'self'",
    "base-uri 'self'",
  ].join('; ')
}
