import type { Locator, Page } from '@playwright/test'
import { type Ask, type Firm, makeFirm, onTop, signIn, tile } from './people'
import type { RunningSystem } from './system'

export type Values = Record<string, unknown>

/** Stores a record without the browser. */
export async function create(ask: Ask, doctypeId: string, name: string, customFields: Values = {}): Promise<{ id: number }> {
  const userInput = { name, type: doctypeId, attributes: { customFields } }
  return (await ask('/txn/apply', { txnId: 'create', id: null, doctypeId, userInput }))[0]
}

/** A leave of the firm's first employee. */
export async function createLeave(ask: Ask, name: string) {
  const [boss] = (await ask('/txn/list', { filters: { doctypeId: 'employees' } })).result
  const leavePeriod = { min: '2026-08-10T03:30:00Z', max: '2026-08-10T12:30:00Z' }
  return create(ask, 'leaves', name, { employeeId: [boss.id], leavePeriod })
}

/** Writes into the folders of the firm: `{ 'partners.customField.city': { ... } }`. */
export async function configure(ask: Ask, definitions: Values, txnId: 'create' | 'edit' = 'edit') {
  const { businessId } = (await ask('/shells/list')).result[0].env
  const edits = Object.fromEntries(Object.entries(definitions).map(([path, value]) => [`folders.folder.${businessId}.${path}`, value]))
  await ask('/settings/applyTransaction', { txnId, userInput: { edits, scope: 'business' } })
}

/** Makes an empty folder. Gives what writes further settings: `write({ 'resources.datasource.states': { ... } })`. */
export async function makeFolder(ask: Ask, id: string, label: string) {
  const { businessId } = (await ask('/shells/list')).result[0].env
  const { blank } = (await ask('/shells/business-env-list')).result[0].bsettings.folders.folder[businessId]
  await configure(ask, { [id]: { ...blank, id, label } }, 'create')
  return (settings: Values) => {
    const edits = Object.entries(settings).map(([path, value]) => [path.replace(/[^.]+$/, `${businessId}.$&`), value])
    return ask('/settings/applyTransaction', { txnId: 'edit', userInput: { edits: Object.fromEntries(edits), scope: 'business' } })
  }
}

/** Two firms, of which one can offer the other its folders. */
export async function makePartners(system: RunningSystem) {
  const [owner, partner] = [await makeFirm(system), await makeFirm(system)]
  await create(owner.ask, 'partners', 'Partner', { bxhandle: partner.handle, groups: ['customers'] })
  return {
    owner,
    partner,
    /** With these steps, and under a name of its own. */
    async offer(folder: string, { label, txns = ['list', 'view'] }: { label?: string; txns?: string[] } = {}) {
      if (label) await configure(owner.ask, { [folder]: { id: folder, label } })
      const shared = txns.map((id) => [id, { id, sharedGroups: ['customers'] }])
      await configure(owner.ask, { [`${folder}.txn`]: Object.fromEntries(shared) })
    },
  }
}

/** Takes the folder that was offered last. */
export async function acceptFolder(ask: Ask) {
  const [offer] = (await ask('/notifications/list')).result
  await ask('/settings/applyTransaction', { txnId: 'subscribeFolder', userInput: offer.attributes })
}

/** The folder's settings as they are stored. */
export async function settingsOf(ask: Ask, folder: string) {
  const [{ id, bsettings }] = (await ask('/shells/business-env-list')).result
  return bsettings.folders.folder[id][folder]
}

export async function openFolder(page: Page, firm: Firm, ...tiles: string[]) {
  await page.goto('/')
  await signIn(page, firm)
  for (const name of tiles) await tile(page, name).click()
}

export const rows = (page: Page) =>
  onTop(page)
    .getByRole('listitem')
    .filter({ has: page.locator('.preview-row') })

export const field = (page: Page, id: string) => onTop(page).locator(`[data-field="${id}"]`)

/** The lines of a list in a form. */
export const lines = (page: Page, id: string) => field(page, id).locator('.line')

export const press = (page: Page, name: string) => onTop(page).getByRole('button', { name, exact: true }).click()

const chooseFromMenu = async (page: Page, entry: string) => {
  await press(page, 'Settings')
  await page.getByRole('menuitem', { name: entry }).click()
}

/** The settings, and from there on through these buttons. */
export async function openSettings(page: Page, ...buttons: string[]) {
  await chooseFromMenu(page, 'Settings')
  for (const name of buttons) await press(page, name)
}

export const signOut = (page: Page) => chooseFromMenu(page, 'Logout')

const square = 'iVBORw0KGgoAAAANSUhEUgAAAAoAAAAKCAIAAAACUFjqAAAAEklEQVR4nGP4z8CAB+GTG8HSALfKY52fTcuYAAAAAElFTkSuQmCC'

/** A file for a field: 10 pixels wide and high. */
export const picture = (name: string) => ({ name, mimeType: 'image/png', buffer: Buffer.from(square, 'base64') })

/** Types a day ("2027-08-05") digit by digit into a box, which begins with the month. */
export async function typeDate(box: Locator, day: string) {
  const [year, month, date] = day.split('-')
  await box.focus()
  await box.page().keyboard.type(`${month}${date}${year}`, { delay: 30 })
}

/** Picks the record with this name for a field. */
export async function pick(page: Page, id: string, name: string) {
  await field(page, id).getByRole('button').first().click()
  await rows(page).filter({ hasText: name }).click()
}

/** An entry of the folder's menu, or a step of the open record. It may have to stand behind "More". */
export async function chooseAction(page: Page, name: string) {
  const bar = onTop(page).locator('.action-bar')
  await bar.getByRole('button').first().waitFor()
  const button = bar.locator('.line button:not([inert])').filter({ hasText: new RegExp(`^\\s*${name}\\s*$`) })
  // Those that do not fit move behind "More" a moment later.
  const isPressed = () =>
    button.click({ timeout: 2000 }).then(
      () => true,
      () => false,
    )
  if ((await button.count()) > 0 && (await isPressed())) return
  await bar.getByRole('button', { name: 'More' }).click()
  // Below the steps stand other folders, of which one may have the same name.
  await page.getByRole('menuitem', { name, exact: true }).first().click()
}
