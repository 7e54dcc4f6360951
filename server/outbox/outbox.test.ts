import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { createServer as createHttpServer } from 'node:http'
import { type AddressInfo, createServer as createTcpServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { readConfig } from 'server/config'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { createOutbox, type Message } from './index'

const sms: Message = { medium: 'mobile', to: '9800000000', countryId: 116, subject: 'Code', text: '1234 is your code' }
const mail: Message = { medium: 'email', to: 'asha@example.com', subject: 'Code', text: '1234 is your code' }

describe('the outbox', () => {
  const cleaners: (() => void)[] = []
  afterEach(() => {
    for (const clean of cleaners.splice(0)) clean()
  })

  async function portOf(server: Server): Promise<number> {
    cleaners.push(() => server.close())
    await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
    return (server.address() as AddressInfo).port
  }

  it('posts text messages to the hook, and tells when it fails', async () => {
    const seen: unknown[] = []
    let status = 200
    const hook = createHttpServer(async (request, response) => {
      let body = ''
      for await (const part of request) body += part
      seen.push([request.headers.authorization, JSON.parse(body)])
      response.writeHead(status).end()
    })
    const outbox = createOutbox(readConfig({ SMS_HOOK_URL: `http://127.0.0.1:${await portOf(hook)}`, SMS_HOOK_TOKEN: 'token' }))
    expect([outbox.reaches('mobile'), outbox.reaches('email')]).toEqual([true, false])
    await outbox.send(sms)
    expect(seen).toEqual([['Bearer token', { to: '+919800000000', text: sms.text }]])

    status = 500
    const log = vi.spyOn(console, 'error').mockReturnValue()
    await expect(outbox.send(sms)).rejects.toThrow('could not be sent')
    log.mockRestore()
  })

  it('sends mail by SMTP', async () => {
    let talk = ''
    const replies: [RegExp, string][] = [
      [/^DATA/, '354 go on'],
      [/^QUIT/, '221 bye'],
    ]
    const mailServer = createTcpServer((socket) => {
      socket.write('220 ready\r\n')
      socket.on('error', () => {})
      socket.on('data', (data) => {
        talk += data
        const inText = /DATA\r\n/.test(talk) && !/\r\n\.\r\n/.test(talk)
        if (inText && !/^DATA/.test(String(data))) return
        socket.write(`${replies.find(([command]) => command.test(String(data)))?.[1] ?? '250 fine'}\r\n`)
      })
    })
    const config = readConfig({ SMTP_URL: `smtp://127.0.0.1:${await portOf(mailServer)}`, MAIL_FROM: 'Brixholm <office@example.com>' })
    await createOutbox(config).send(mail)
    expect(talk).toContain('MAIL FROM:<office@example.com>')
    expect(talk).toContain('RCPT TO:<asha@example.com>')
    expect(talk).toContain(mail.text)
  })

  it('keeps messages as files inside its folder when there is no gateway', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'outbox-'))
    cleaners.push(() => rmSync(folder, { recursive: true }))
    const outbox = createOutbox(readConfig({ OUTBOX_DIR: join(folder, 'new') }))
    const sly = { ...mail, to: '../../etc/x@example.com' }
    await Promise.all([sms, sms, mail, sly].map((message) => outbox.send(message)))
    const files = readdirSync(join(folder, 'new')).sort()
    expect(files.map((file) => file.replace(/^.*?Z-/, ''))).toEqual([
      'mobile-9800000000.json',
      'mobile-9800000000.json',
      'email-asha@example.com.json',
      'email-.._.._etc_x@example.com.json',
    ])
    expect(JSON.parse(readFileSync(join(folder, 'new', files[0]), 'utf8'))).toEqual(sms)
  })
})
