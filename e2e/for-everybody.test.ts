import AxeBuilder from '@axe-core/playwright'
import type { Page } from '@playwright/test'
import { chooseAction, create, field, openFolder, openSettings, press, rows } from './folders'
import { makeFirm, onTop, tile } from './people'
import { expect, test } from './system'

/** What stands against the rules of WCAG 2.2 AA on the screen as it is. */
async function faults(page: Page) {
  // A question may hold a page that is being left. Everything else comes to rest, and what still fades in has pale letters.
  const isAsked = await page.getByRole('alertdialog').isVisible()
  if (!isAsked) await expect(page.locator('ion-nav[data-moving]')).toHaveCount(0)
  await page.waitForTimeout(300)
  const { violations } = await new AxeBuilder({ page })
    .withTags(['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa', 'best-practice'])
    .analyze()

  return violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html.slice(0, 160)).join('\n')}`)
}

test('every kind of screen can be read aloud and used by keys', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  const mill = await create(ask, 'partners', 'Mill', { locationItems: [{ locationCode: 'Gate', city: 'Pune' }], mobile: '9822011220' })
  await create(ask, 'contracts', 'Yearly', { customerId: [mill.id], contractItems: [{ qty: 2, monthlyRate: 18000 }] })
  const found: Record<string, string[]> = {}
  const look = async (name: string) => {
    found[name] = await faults(page)
  }
  await page.goto('/')
  await look('sign-in')
  await openFolder(page, firm)
  await expect(tile(page, 'Partners')).toBeVisible()
  await look('home')
  await tile(page, 'Partners').click()
  await tile(page, 'Contracts').click()
  await expect(rows(page)).toHaveCount(1)
  await look('list')
  await onTop(page).getByRole('button', { name: 'Settings', exact: true }).click()
  await look('menu')
  await page.keyboard.press('Escape')
  await chooseAction(page, 'Filter')
  await look('filter')
  await press(page, 'Back')
  await rows(page).click()
  await expect(field(page, 'contractItems')).toContainText('18,000')
  await look('form with lines')
  await field(page, 'customerId').getByRole('button').first().click()
  await expect(rows(page)).toHaveCount(1)
  await look('picker')
  await press(page, 'Back')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('!')
  await press(page, 'Back')
  await look('message')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click()
  await openSettings(page)
  await expect(onTop(page).getByRole('heading', { level: 1 })).toContainText('Settings')
  await look('settings')
  expect(Object.fromEntries(Object.entries(found).filter(([, each]) => each.length > 0))).toEqual({})
})
