import { cpSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from '../project.mjs'
import { change, escaped, lines } from './change.mjs'
import { drawSign, drawStart } from './icon.mjs'

/** Writes what the app is and needs into Capacitor's project for Xcode. */
export async function setUpIos(project, { permissions, server, buildNumber, version, colour }) {
  const app = join(project, 'App')
  change(join(app, 'Info.plist'), [
    ['$(CURRENT_PROJECT_VERSION)', buildNumber],
    ['$(MARKETING_VERSION)', version],
    [/<\/dict>\s*<\/plist>/, `${lines('\t', [...permissions.flatMap(reasonLines), ...inBackground, ...encryption])}$&`],
  ])
  writeFileSync(join(app, 'App.entitlements'), entitlementsFor(server.hostname))
  cpSync(join(root, 'phone', privacyManifest), join(app, privacyManifest))
  change(join(project, 'App.xcodeproj', 'project.pbxproj'), [
    [/(\t+)CODE_SIGN_STYLE = Automatic;/g, signing()],
    [/.*capacitor\.config\.json.*\n/g, (line) => line + packedLikewise(line)],
  ])
  change(join(app, 'AppDelegate.swift'), [
    ['        // Override point for customization after application launch.\n', noBackup],
    [/\}\s*$/, `${pushRegistration}}\n`],
  ])
  const pictures = join(app, 'Assets.xcassets')
  const starts = ['', '-1', '-2'].map((end) => join(pictures, 'Splash.imageset', `splash-2732x2732${end}.png`))
  await Promise.all([
    drawSign(join(pictures, 'AppIcon.appiconset', 'AppIcon-512@2x.png'), { share: 0.54, ground: colour }),
    ...starts.map((file) => drawStart(file, colour)),
  ])
}

const reasonLines = ({ ios, reason }) => (ios ? [`<key>${ios}</key>`, `<string>${escaped(reason)}</string>`] : [])

const inBackground = ['<key>UIBackgroundModes</key>', '<array>', '\t<string>location</string>', '</array>']

/** The app encrypts by https alone, so the store need not ask about it with each build. */
const encryption = ['<key>ITSAppUsesNonExemptEncryption</key>', '<false/>']

const privacyManifest = 'PrivacyInfo.xcprivacy'

/** Xcode packs only what the project names: the manifest stands wherever Capacitor's settings do, under ids of its own. */
const packedLikewise = (line) =>
  line.replaceAll('capacitor.config.json', privacyManifest).replaceAll('50379B', 'B51A7E').replace('text.json', 'text.xml')

/** Push messages, and links to the server that open in the app. */
const entitlementsFor = (host) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
	<key>aps-environment</key>
	<string>development</string>
	<key>com.apple.developer.associated-domains</key>
	<array>
		<string>applinks:${host}</string>
	</array>
</dict>
</plist>
`

/** IOS_APP_ID begins with the team that signs the app. */
function signing() {
  const [team] = (process.env.IOS_APP_ID ?? '').split('.')
  return ['$&', 'CODE_SIGN_ENTITLEMENTS = App/App.entitlements;', ...(team ? [`DEVELOPMENT_TEAM = ${team};`] : [])].join('\n$1')
}

const noBackup = `        // Sessions and people's data would travel to other phones.
        var library = FileManager.default.urls(for: .libraryDirectory, in: .userDomainMask)[0]
        var values = URLResourceValues()
        values.isExcludedFromBackup = true
        try? library.setResourceValues(values)
`

const pushRegistration = `    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
`
