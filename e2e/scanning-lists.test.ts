import { chooseAction, create, openFolder, openSettings, rows } from './folders'
import { makeFirm, onTop } from './people'
import { expect, test } from './system'
import { type Place, siteAt } from './tracked-people'

test('a list is a table on a desk, and each record says its labels on a phone and to those who hear it', async ({ page, system }, {
  project,
}) => {
  const firm = await makeFirm(system)
  for (let index = 10; index < 30; index++) {
    const locationItems = [{ locationCode: 'Gate', city: 'Pune' }]
    await create(firm.ask, 'partners', `Mill ${index}`, { mobile: `98220112${index}`, locationItems })
  }
  await openFolder(page, firm, 'Partners', 'Partners')
  const row = rows(page).filter({ hasText: 'Mill 29' })
  await expect(row).toContainText(/Mobile:\s*9822011229/)
  await expect(row).toContainText(/Locations:\s*Pune/)
  // Every customer is one, and has the usual policies.
  await expect(row).not.toContainText('Groups')

  const head = onTop(page).locator('.list-head')
  const onScreen = () => rows(page).evaluateAll((all) => all.filter((each) => each.getBoundingClientRect().bottom <= innerHeight).length)
  if (project.name === 'phone') {
    await expect(head).toBeHidden()
    expect(await onScreen()).toBeGreaterThanOrEqual(6)
    return
  }
  expect(await onScreen()).toBeGreaterThanOrEqual(15)
  await expect(head).toHaveAttribute('aria-hidden', 'true')
  const right = async (text: string) => (await onTop(page).getByText(text, { exact: true }).first().boundingBox())!.x
  expect(Math.abs((await right('9822011229')) - (await head.getByText('Mobile').boundingBox())!.x)).toBeLessThan(2)
  await page.setViewportSize({ width: 900, height: 800 })
  await expect(head).toBeHidden()
})

test('names of sites never lie over one another on the map', async ({ page, system }, { project }) => {
  test.skip(project.name === 'phone', 'Nobody points at a site there: a tap opens its name.')
  const firm = await makeFirm(system)
  const place = (steps: number): Place => [73.85 + steps * 0.002, 18.52]
  await create(firm.ask, 'partners', 'Green Valley Housing Society', {
    locationItems: [0, 1, 6].map((steps) => siteAt(place(steps), `Gate ${steps}`)),
  })
  await openFolder(page, firm)
  await openSettings(page, 'Contacts')
  await chooseAction(page, 'Location Dashboard')
  const names = onTop(page).locator('.site-label > span').filter({ visible: true })
  await expect(names).toHaveText([/Gate 0/, /Gate 6/])
  await onTop(page).locator('.site-area').nth(1).hover()
  await expect(names).toHaveText([/Gate 0/, /Gate 1/, /Gate 6/])
})
