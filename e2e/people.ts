import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { type Dialog, expect, type Page, test } from '@playwright/test'
import type { RunningSystem } from './system'

export interface Firm {
  handle: string
  admin: string
  password: string
}

let firms = 0

/** A name that no other journey takes, also when several run on one server. */
export const newHandle = () => `firm${process.pid}x${++firms}`

/** Posts like the app, as somebody who is signed in. */
export type Ask = <Reply = any>(route: string, body?: unknown) => Promise<Reply>

async function send(system: RunningSystem, session: string, route: string, body: unknown) {
  const headers = { 'content-type': 'application/json', ...(session && { 'x-odbsessid': session }) }
  const reply = await fetch(system.url + route, { method: 'POST', headers, body: JSON.stringify(body) })
  const data = await reply.json()
  if (!reply.ok) throw new Error(`${route}: ${data.message}`)
  return { data, session: reply.headers.get('x-odbsessid') ?? session }
}

/** Makes a firm without the browser. `ask` speaks for its administrator. */
export async function makeFirm(system: RunningSystem, handle = newHandle(), contact = {}): Promise<Firm & { ask: Ask }> {
  const firm = { handle, admin: 'admin', password: 'north-gate-1' }
  const profile = { bname: `Guards of ${handle}`, bxhandle: handle, adminName: firm.admin, password: firm.password }
  const { session } = await send(system, '', '/acceptBusinessProfile', profile)
  const signedIn = await send(system, session, '/acceptAdminContact', { mobile: '', emailId: '', countryId: 116, ...contact })
  return { ...firm, ask: async (route, body = {}) => (await send(system, signedIn.session, route, body)).data }
}

const minute = 60_000

/** The day of a firm in India: "2027-01-31". Just before midnight it waits for the next one, so that the day outlives the journey. */
export async function today(): Promise<string> {
  const day = 24 * 60 * minute
  const rest = day - ((Date.now() + 5.5 * 60 * minute) % day)
  if (rest < 5 * minute) {
    test.setTimeout(test.info().timeout + rest)
    await setTimeout(rest)
  }
  return new Date(Date.now() + 5.5 * 60 * minute).toISOString().slice(0, 10)
}

/** Fills the login form. */
export async function signIn(page: Page, { handle, admin, password }: Firm) {
  await page.getByLabel('Brixholm Handle').fill(handle)
  await page.getByLabel('Employee Id').fill(admin)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Sign In' }).click()
}

/** The page on top, once it has come to rest; those below it stay in the document. */
export const onTop = (page: Page) =>
  page.locator('ion-nav:not([data-moving]) > .ion-page:not(.ion-page-hidden, .ion-page-invisible)').last()

export const tile = (page: Page, name: string) => onTop(page).getByRole('main').getByRole('button', { name, exact: true })

export const expectHome = (page: Page) => expect(tile(page, 'Invoices')).toBeVisible()

/** The newest code that was sent to an address. */
export async function codeFor({ outbox }: RunningSystem, address: string): Promise<string> {
  let code: string | undefined
  await expect(() => {
    const messages = readdirSync(outbox)
      .sort()
      .map((file) => JSON.parse(readFileSync(join(outbox, file), 'utf8')))
    code = messages
      .filter(({ to }) => String(to).includes(address))
      .flatMap(({ text }) => /\b\d{4}\b/.exec(text) ?? [])
      .at(-1)
    expect(code).toBeDefined()
  }).toPass()
  return code!
}

/** A wrong code, whatever the right one is. */
export const otherThan = (code: string) => String((Number(code) + 1) % 10_000).padStart(4, '0')

/** The server does what it is asked next, but its answer never arrives. */
export const loseAnswer = (page: Page, url: string | RegExp) =>
  page.route(
    url,
    async (route) => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )

/** Loads the page anew. Says whether the browser asks before; then the page stays. */
export const asksBeforeReload = (page: Page) =>
  new Promise<boolean>((resolve) => {
    const end = (asks: boolean) => {
      page.off('dialog', stay).off('load', go)
      resolve(asks)
    }
    const stay = (dialog: Dialog) => dialog.dismiss().then(() => end(true))
    const go = () => end(false)
    page.on('dialog', stay).on('load', go)
    page.reload().catch(() => {})
  })

/** Closes the message on screen and gives its text. */
export async function readMessage(page: Page): Promise<string> {
  const dialog = page.getByRole('alertdialog')
  await expect(dialog).toBeVisible()
  const text = await dialog.locator('.text').innerText()
  await dialog.getByRole('button', { name: 'OK' }).click()
  await expect(dialog).toBeHidden()
  return text
}
