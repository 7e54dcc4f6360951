import { cpSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { change, escaped, lines } from './change.mjs'
import { drawSign, drawStart } from './icon.mjs'

/** Writes what the app is and needs into Capacitor's project for Android Studio. */
export async function setUpAndroid(project, shell) {
  const { oldestAndroid, buildNumber, version, pushService } = shell
  const main = join(project, 'app', 'src', 'main')
  change(join(main, 'AndroidManifest.xml'), manifestOf(shell))
  writeFileSync(join(main, 'res', 'xml', 'no_backup.xml'), noBackup)
  change(join(main, 'res', 'values', 'strings.xml'), [['</resources>', `${lines('    ', trackerTexts)}</resources>`]])
  change(join(main, 'res', 'values', 'styles.xml'), [
    [/ *<\/style>/g, `${lines('        ', bars)}$&`],
    [/ *<item name="android:background">@null<\/item>\n/, `$&${lines('        ', [ground])}`],
  ])
  change(join(project, 'variables.gradle'), [[/minSdkVersion = \d+/, `minSdkVersion = ${oldestAndroid}`]])
  change(join(project, 'app', 'build.gradle'), [
    [/versionCode \d+/, `versionCode ${buildNumber}`],
    [/versionName "[^"]*"/, `versionName "${version}"`],
  ])
  if (pushService) cpSync(pushService, join(project, 'app', 'google-services.json'))
  await drawPictures(join(main, 'res'), shell)
}

const manifestOf = ({ permissions, links, server, buildNumber, version }) => [
  ['<manifest ', `<manifest android:versionCode="${buildNumber}" android:versionName="${version}" `],
  ['android:allowBackup="true"', 'android:allowBackup="false"\n        android:dataExtractionRules="@xml/no_backup"'],
  ['        </activity>', `${lines('            ', linkFilter(server, links))}        </activity>`],
  ['    </application>', `${lines('        ', [messageIcon])}    </application>`],
  ['</manifest>', `${lines('    ', permissions.flatMap(permissionLines))}</manifest>`],
]

/** Links to the server open in the app, once the server has confirmed that it is the app's. */
const linkFilter = ({ hostname }, links) => [
  '<intent-filter android:autoVerify="true">',
  '    <action android:name="android.intent.action.VIEW" />',
  '    <category android:name="android.intent.category.DEFAULT" />',
  '    <category android:name="android.intent.category.BROWSABLE" />',
  `    <data android:scheme="https" android:host="${hostname}" />`,
  ...links.map((link) => `    <data android:path="${link}" />`),
  '</intent-filter>',
]

const messageIcon =
  '<meta-data android:name="com.google.firebase.messaging.default_notification_icon" android:resource="@drawable/notification" />'

const permissionLines = ({ reason, android }) =>
  android.length === 0
    ? []
    : [`<!-- ${escaped(reason)} -->`, ...android.map((name) => `<uses-permission android:name="android.permission.${name}" />`)]

/** The phone's own bars lie over the app, which is white behind them, also where the phone prefers the dark. */
const bars = [
  '<item name="android:statusBarColor">@android:color/white</item>',
  '<item name="android:windowLightStatusBar">true</item>',
  '<item name="android:navigationBarColor">@android:color/white</item>',
  '<item name="android:windowLightNavigationBar">true</item>',
]

/** Phones with an old browser inside keep the app between their bars, and this shows behind them. */
const ground = '<item name="android:windowBackground">@android:color/white</item>'

/** For the notice that stands while the phone sends its position. */
const trackerTexts = [
  '<string name="capacitor_background_geolocation_notification_channel_name">Position on duty</string>',
  '<string name="capacitor_background_geolocation_notification_icon">drawable/notification</string>',
]

/** Sessions and people's data would travel to other phones. */
const noBackup = `<?xml version="1.0" encoding="utf-8"?>
<data-extraction-rules>
${nothingBy('cloud-backup')}${nothingBy('device-transfer')}</data-extraction-rules>
`

function nothingBy(way) {
  const places = ['root', 'file', 'database', 'sharedpref', 'external']
  return lines('  ', [`<${way}>`, ...places.map((place) => `  <exclude domain="${place}" path="." />`), `</${way}>`])
}

async function drawPictures(resources, { colour }) {
  change(join(resources, 'values', 'ic_launcher_background.xml'), [[/#\w+/, colour]])
  const pictures = readdirSync(resources, { recursive: true })
    .map(String)
    .filter((name) => name.endsWith('.png'))
    .map((name) => join(resources, name))
  await Promise.all([
    ...pictures.map((file) => {
      if (file.endsWith('splash.png')) return drawStart(file, colour)
      // Phones cut a form of their own out of the middle of the foreground.
      return file.endsWith('foreground.png') ? drawSign(file, { share: 0.36 }) : drawSign(file, { share: 0.54, ground: colour })
    }),
    drawSign(join(resources, 'drawable', 'notification.png'), { share: 0.84, size: 96 }),
  ])
}
