import { type PushNotificationSchema, PushNotifications } from '@capacitor/push-notifications'
import type { Services } from 'app/services'

/** Messages that reach a phone also while the app is closed. Only phones have them. */
export interface Push {
  /**
   * Resolves with the id under which this phone is reached. Rejects when its owner does not want messages, and without `mayAsk`
   * also when he was never asked.
   */
  register(options: { mayAsk: boolean }): Promise<string>
  /** Hands on each message: one that was tapped, also if that started the app, and one that comes while the app is open. */
  follow(onMessage: (message: PushMessage) => void): Promise<void>
}

export interface PushMessage {
  title?: string
  message?: string
  /** What the server has put into the message, and `foreground`: whether it came while the app was open. */
  additionalData?: Record<string, unknown>
}

const purpose = 'Your phone now asks whether Brixholm may show you invitations and the news of your firm while it is closed.'
const noId = 'Unable to get registration id'
const patience = 30_000

export function createPush(services: Services): Push {
  return {
    async register({ mayAsk }) {
      const { config, device, dialogs } = services
      // The shell would end the app: it knows no sender.
      if (device.info.osName === 'android' && !config.appId) throw new Error('This app was built without push messages.')
      let { receive } = await PushNotifications.checkPermissions()
      // Whoever has refused is in another state, and is left alone.
      if (receive === 'prompt' && mayAsk) {
        await dialogs.showAlert({ title: 'Messages', message: purpose })
        receive = (await PushNotifications.requestPermissions()).receive
      }
      if (receive !== 'granted') throw new Error('This phone shows no messages of Brixholm.')
      return requestId()
    },
    async follow(onMessage) {
      await PushNotifications.addListener('pushNotificationReceived', (message) => onMessage(pushMessage(message, true)))
      await PushNotifications.addListener('pushNotificationActionPerformed', ({ notification }) => {
        if (isTappedNow(services, notification.id)) onMessage(pushMessage(notification, false))
      })
    },
  }
}

const tappedKey = 'tappedMessages'

/** When Android opens the app anew from the list of recent ones, it hands over once more the message that started it then. */
function isTappedNow({ localStore }: Services, id: string): boolean {
  const tapped = localStore.get(tappedKey)?.split(' ') ?? []
  if (tapped.includes(id)) return false
  localStore.set(tappedKey, [...tapped, id].slice(-20).join(' '))
  return true
}

function requestId(): Promise<string> {
  return new Promise((resolve, reject) => {
    const begin = async () => {
      await PushNotifications.addListener('registration', ({ value }) => (value ? resolve(value) : reject(new Error(noId))))
      await PushNotifications.addListener('registrationError', ({ error }) => reject(new Error(error)))
      await PushNotifications.register()
    }
    begin().catch(reject)
    setTimeout(() => reject(new Error(noId)), patience)
  })
}

const pushMessage = ({ title, body, data }: PushNotificationSchema, foreground: boolean): PushMessage => ({
  title,
  message: body,
  additionalData: { ...data, foreground },
})
