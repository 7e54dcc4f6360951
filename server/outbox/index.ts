import { mkdir, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createTransport } from 'nodemailer'
import type { Config } from 'server/config'
import { Refusal } from 'server/refusal'
import { countryOf } from './countries'
import { type PushMessage, throughApple, throughGoogle, UnknownPhone } from './push-services'

export { UnknownPhone }

/** A mail or a text message. */
export interface Letter {
  medium: 'email' | 'mobile'
  /** A mail address or several, or a mobile number without the country's code. */
  to: string | string[]
  countryId?: number
  subject: string
  text: string
  /** The rest is for mails. */
  html?: string
  cc?: string[]
  /** The name under which the mail comes. */
  sender?: string
  replyTo?: string
}

export type Message = Letter | PushMessage

/** Everything that leaves the system as mail, text message or push message. */
export interface Outbox {
  /** Done when the gateway has taken the message. Never wait for it inside a database transaction. */
  send(message: Message): Promise<void>
  /** Whether a gateway is configured, so that people really get these messages. */
  reaches(medium: Letter['medium']): boolean
}

type Way<Kind extends Message = Letter> = (message: Kind) => Promise<void>

const patience = 15_000

export function createOutbox(config: Config): Outbox {
  const { smtpUrl, mailFrom, smsHookUrl, smsHookToken, googlePushKey, applePushKey, iosAppId, outboxDir } = config
  const gateways: { [medium in Letter['medium']]?: Way } = {
    email: smtpUrl && mailFrom ? mailThrough(smtpUrl, mailFrom) : undefined,
    mobile: smsHookUrl ? postTo(smsHookUrl, smsHookToken) : undefined,
  }
  const pushServices: { [service in PushMessage['service']]?: Way<PushMessage> } = {
    gcm: googlePushKey ? throughGoogle(googlePushKey) : undefined,
    apn: applePushKey && iosAppId ? throughApple(applePushKey, iosAppId) : undefined,
  }
  const keep = keepIn(outboxDir)
  const take = (message: Message) =>
    message.medium === 'push' ? (pushServices[message.service] ?? keep)(message) : (gateways[message.medium] ?? keep)(message)
  return {
    async send(message) {
      await take(message).catch((error: Error) => {
        if (error instanceof UnknownPhone) throw error
        console.error(`A message by ${message.medium} was not sent:`, error.message)
        throw new Refusal(500, 'The message could not be sent. Please try again later.')
      })
    },
    reaches: (medium) => Boolean(gateways[medium]),
  }
}

function mailThrough(smtpUrl: string, from: string): Way {
  const url = new URL(smtpUrl)
  for (const wait of ['connectionTimeout', 'greetingTimeout', 'socketTimeout']) {
    if (!url.searchParams.has(wait)) url.searchParams.set(wait, String(patience))
  }
  const transport = createTransport(url.href)
  const ownAddress = /<([^<>]+)>\s*$/.exec(from)?.[1] ?? from
  const plain = (address: string) => ({ name: '', address })
  return async ({ to, cc = [], sender, subject, text, html, replyTo }) => {
    const named = sender ? { name: sender, address: ownAddress } : from
    await transport.sendMail({ from: named, to: [to].flat().map(plain), cc: cc.map(plain), subject, text, html, replyTo })
  }
}

function postTo(hookUrl: string, token?: string): Way {
  return async ({ to, countryId, text }) => {
    const response = await fetch(hookUrl, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
      body: JSON.stringify({ to: `+${countryOf(countryId)?.dialCode}${to}`, text }),
      signal: AbortSignal.timeout(patience),
    })
    if (!response.ok) throw new Error(`the gateway answered ${response.status}`)
  }
}

/** Without a gateway a message becomes a file, which an administrator of the machine can read. */
function keepIn(folder: string): Way<Message> {
  let last = 0
  return async (message) => {
    last = Math.max(Date.now(), last + 1)
    const time = new Date(last).toISOString().replaceAll(':', '-')
    const [address] = [message.to].flat()
    const file = join(folder, `${time}-${message.medium}-${address.replace(/[^\w@.+-]/g, '_').slice(0, 100)}.json`)
    await mkdir(folder, { recursive: true })
    // A reader never meets half a message.
    await writeFile(`${file}.part`, JSON.stringify(message, null, 2), { mode: 0o600 })
    await rename(`${file}.part`, file)
  }
}
