import type { Page } from '@playwright/test'
import { readSheet } from 'read-excel-file/node'
import { chooseAction, configure, create, field, lines, openFolder, openSettings, pick, press, rows } from './folders'
import { makeFirm, onTop, readMessage, tile, today } from './people'
import { expect, test } from './system'
import { hire, type Place, siteAt, startOfLast, track } from './tracked-people'

test.use({ permissions: ['geolocation'], geolocation: { latitude: 18.52, longitude: 73.85, accuracy: 15 } })

const gate: Place = [73.85, 18.52]
const dock: Place = [73.934, 18.52]
const minute = 60_000
/** Markup in a name is a name. */
const markup = '<img src=x onerror=alert(1)>'

const pins = (page: Page) => onTop(page).locator('.person-pin')

test('guards are seen at their posts, all together and site by site', async ({ page, system }) => {
  page.on('dialog', () => expect('a script ran').toBe(''))
  const firm = await makeFirm(system)
  await create(firm.ask, 'partners', 'Acme', { locationItems: [siteAt(gate, 'Gate'), siteAt(dock, markup), { locationCode: 'Store' }] })
  await openFolder(page, firm)
  await openSettings(page, 'Contacts')
  await page.route('**/location/getClientLocations', (route) => route.abort())
  await chooseAction(page, 'Location Dashboard')
  const search = onTop(page).getByRole('combobox', { name: 'Search Client Locations' })
  await search.pressSequentially('gat')
  await expect(onTop(page).getByText('No Network Connection!')).toBeVisible()
  await search.clear()
  await page.unroute('**/location/getClientLocations')
  await expect(onTop(page).getByText('Nobody is tracked yet.')).toBeVisible()
  await expect(onTop(page).getByText('This server has no map. Sites and people are shown on a plain ground.')).toBeVisible()

  await track(firm.ask, 'guards', 'enforced')
  const ravi = await hire(system, firm, 'Ravi')
  const other = await hire(system, firm, markup)
  await ravi.isAt(gate)
  await other.isAt(dock, Date.now() - 20 * minute)
  await hire(system, firm, 'Without phone')
  // New people come with the sites, every half minute.
  await expect(pins(page).getByText('Ravi')).toBeVisible({ timeout: 120_000 })
  await onTop(page).getByRole('button', { name: 'Total Users' }).click()
  const searchTeam = onTop(page).getByPlaceholder('Search Team Members')
  await searchTeam.pressSequentially('rav')
  await expect(onTop(page).getByRole('region', { name: 'People and sites' }).getByRole('listitem')).toHaveText([/Ravi/])
  await searchTeam.clear()
  await expect(pins(page).getByText(markup)).toBeVisible()
  await onTop(page).getByRole('button', { name: '2 Inactive Users' }).click()
  await expect(onTop(page).getByRole('listitem').filter({ hasText: markup })).toContainText(/Last seen \d\d-\d\d-\d{4} \d+:\d\d[AP]M/)
  await expect(onTop(page).getByLabel('Follow Ravi')).toBeHidden()
  await onTop(page).getByLabel('Follow Without phone').click()
  expect(await readMessage(page)).toContain('No GPS data found')
  await expect(onTop(page).getByLabel('Follow Without phone')).not.toBeChecked()

  await searchTeam.focus()
  for (const code of ['gat', 'stor']) {
    await search.pressSequentially(code)
    await onTop(page).getByRole('option').click()
  }
  await expect(onTop(page).getByRole('region', { name: 'Gate @ Acme' })).toBeVisible()
  await expect(onTop(page).getByText('No area drawn yet')).toBeVisible()
  await press(page, 'Acme - Gate')
  await press(page, 'Acme - Store')
  await expect(pins(page).getByText('Ravi')).toBeVisible()

  // People at the same place stand behind a number. Once it is tapped, wandering phones do not close it.
  const number = onTop(page).locator('.people-group .count')
  await expect(number).toHaveCount(0)
  await other.isAt(gate)
  await number.click()
  await expect(pins(page)).toHaveCount(2)
  await ravi.isAt([gate[0] + 0.00001, gate[1]])
  for (let poll = 0; poll < 2; poll++) await page.waitForResponse('**/location/getLatestGPSPoints')
  await expect(pins(page)).toHaveCount(2)
})

test('a site is drawn and named once, and who may only view it moves nothing', async ({ browser, page, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'partners', 'Acme', { locationItems: [{ locationCode: 'Dock 4', city: 'Pune' }] })
  // As on a server that can search for places.
  await page.route('**/config.json', async (route) =>
    route.fulfill({ json: { ...(await (await route.fetch()).json()), hasPlaceSearch: true } }),
  )
  await page.route('**/nominatim/search', (route) => route.fulfill({ json: [{ display_name: 'Pune, India', lat: '18.52', lon: '73.86' }] }))
  await openFolder(page, firm, 'Partners', 'Partners')
  await rows(page).click()
  await lines(page, 'locationItems').click()
  await press(page, 'Mark where I am')
  await field(page, 'location').getByText('Marked on the map').click()
  await press(page, 'Draw the site')
  expect(await readMessage(page)).toBe("You can't mark multiple locations")
  await press(page, 'Delete the area')
  await onTop(page).getByRole('searchbox', { name: 'Search a place' }).click()
  await page.keyboard.type('Pune')
  await page.route('**/nominatim/search', (route) => route.abort(), { times: 1 })
  await page.keyboard.press('Enter')
  await expect(onTop(page).getByText('No Network Connection!')).toBeVisible()
  await page.keyboard.press('Enter')
  await press(page, 'Pune, India')
  const { x, y, width, height } = (await onTop(page).locator('.leaflet-container').boundingBox())!
  const corners = [[0.3, 0.3], [0.7, 0.3], [0.7, 0.6], [0.3, 0.3]] as const // biome-ignore format: one ring
  for (const [across, down] of corners) await page.mouse.click(x + width * across, y + height * down)
  await press(page, 'Enter a name Change the name')
  await page.keyboard.type('Main gate')
  await page.keyboard.press('Enter')
  await press(page, 'Save')
  await expect(field(page, 'location')).toContainText('Main gate')
  await press(page, 'Done')
  await press(page, 'Save')
  const sites = () => firm.ask('/location/getClientLocations')
  const drawn = { locationCode: 'Dock 4', location: { features: [{ properties: { name: 'Main gate', auto: false } }] } }
  await expect.poll(sites).toMatchObject([drawn])
  const [site] = await sites()
  expect(site.location.features[0].geometry.coordinates[0]).toHaveLength(4)

  await create(firm.ask, 'employees', 'ravi', { employeeName: 'Ravi', password: firm.password, groups: ['team'] })
  const viewer = await browser.newPage({ baseURL: system.url })
  await openFolder(viewer, { ...firm, admin: 'ravi' }, 'Partners')
  await tile(viewer, 'Partners').click()
  await rows(viewer).click()
  await lines(viewer, 'locationItems').click()
  await expect(field(viewer, 'location').getByRole('button')).toHaveCount(1)
  await field(viewer, 'location').getByText('Main gate').click()
  const map = onTop(viewer).locator('.leaflet-container')
  await expect(map.locator('path')).toBeVisible()
  for (const spot of [50, 150, 250]) await map.click({ position: { x: spot, y: spot } })
  await expect(map.locator('path')).toHaveCount(1)
  await expect(onTop(viewer).getByRole('button', { name: /Save|Draw|Delete|Reset/ })).toHaveCount(0)
  await viewer.close()
})

test('the office sees where somebody drove, and how far', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'partners', 'Acme', { locationItems: [siteAt(gate, 'Gate'), siteAt(dock, 'Dock 4')] })
  await track(firm.ask, 'guards', 'enforced')
  const [asha, sunil] = [await hire(system, firm, 'Asha'), await hire(system, firm, 'Sunil')]
  const start = Date.now() - 50 * minute
  const onTheWay = (share: number): Place => [gate[0] + (dock[0] - gate[0]) * share, gate[1]]
  for (let at = 0; at <= 40; at++) await asha.isAt(onTheWay(Math.min(1, Math.max(0, (at - 10) / 20))), start + at * minute)
  await sunil.isAt(gate)

  await openFolder(page, firm)
  await openSettings(page, 'Contacts')
  await chooseAction(page, 'User Tracking Report')
  const legend = onTop(page).locator('.legend').getByRole('button')
  await expect(legend).toHaveText([/Asha 8\.9 km/, /Sunil 0\.0 km/])
  await press(page, 'Filters')
  await pick(page, 'employeeIds', 'Asha')
  await press(page, 'Done')
  await press(page, 'Show Report')
  await expect(legend).toHaveText([/Asha 8\.9 km/])
  await expect(onTop(page).getByText('8.86 Kms')).toBeVisible()

  // Half of the time is half of the way.
  const asked = page.waitForRequest('**/location/reports')
  await onTop(page).getByRole('slider', { name: 'To' }).press('PageDown')
  const { start: from, end: to } = (await asked).postDataJSON()
  expect(Date.parse(to) - Date.parse(from)).toBeLessThan(24 * 60 * minute)
})

test('a saved distance report opens from the menu, and a contact leads to his way', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await track(firm.ask, 'team', 'optional')
  for (const name of ['Asha', 'Sunil']) await create(firm.ask, 'employees', name, { employeeName: name, groups: ['team'] })
  await openFolder(page, firm)
  await openSettings(page, 'Contacts')
  await chooseAction(page, 'Distance and Visit Report')
  await expect(onTop(page).getByRole('row')).toHaveCount(4)
  await press(page, 'Filters')
  await pick(page, 'teamIds', 'Asha')
  await press(page, 'Done')
  await press(page, 'Save Report')
  await onTop(page).getByLabel('Filter Id').pressSequentially('ashaDaily')
  await onTop(page).getByLabel('Title').pressSequentially('Asha daily')
  await press(page, 'Save')
  await expect(onTop(page).getByRole('button', { name: 'Configure' })).toBeVisible()
  await page.goBack()
  await expect(onTop(page).getByRole('row')).toHaveCount(4)
  await page.goBack()
  await chooseAction(page, 'Asha daily')
  await expect(onTop(page).getByRole('row')).toHaveText([/Name/, /Asha/])
  await press(page, 'Filters')
  await press(page, 'Team Members')
  await expect(onTop(page).getByRole('button', { name: 'Select all' })).toBeVisible()
  // "Done" follows at once.
  await onTop(page).evaluate((top) => {
    const buttons = [...top.querySelectorAll('button')]
    for (const name of ['Select all', 'Done']) buttons.find(({ textContent }) => textContent?.trim() === name)!.click()
  })
  await press(page, 'Configure')
  await expect(onTop(page).getByRole('row')).toHaveCount(4)
  await page.goBack()

  await onTop(page).getByRole('tab', { name: 'Team' }).click()
  await rows(page).filter({ hasText: 'admin' }).click()
  await expect(field(page, 'gpsUserTrackingEnabled').getByRole('switch')).toBeChecked()
  await press(page, 'Route')
  await expect(onTop(page).getByText('No GPS data found')).toBeVisible()
  await page.goBack()
  await firm.ask('/location/saveLocations', { longitude: gate[0], latitude: gate[1], time: Date.now() - minute })
  await press(page, 'Route')
  await expect(onTop(page).locator('.legend')).toContainText('admin')
  await press(page, 'Filters')
  await expect(field(page, 'employeeIds')).toContainText('admin')
})

test('a sales manager finds the live map, and reads there who is silent', async ({ page, system, isMobile }) => {
  const firm = await makeFirm(system)
  await track(firm.ask, 'guards', 'enforced')
  const ravi = await hire(system, firm, 'Ravi')
  await ravi.isAt(gate, Date.now() - 20 * minute)
  await hire(system, firm, 'Sunil')
  await create(firm.ask, 'employees', 'manager', { employeeName: 'Meena', password: firm.password, groups: ['team', 'sales-manager'] })
  await openFolder(page, { ...firm, admin: 'manager' })
  await openSettings(page, 'Contacts')
  for (const report of ['User Tracking Report', 'Distance and Visit Report']) {
    await chooseAction(page, report)
    await expect(onTop(page)).toContainText('Ravi')
    await page.goBack()
  }
  await chooseAction(page, 'Location Dashboard')
  await onTop(page).getByRole('button', { name: '2 Inactive Users' }).click()
  const people = onTop(page).getByRole('region', { name: 'People and sites' }).getByRole('listitem')
  await expect(people).toHaveText([/Ravi.*Last seen \d\d-\d\d-\d{4} \d+:\d\d[AP]M/, /Sunil.*No position/])

  if (!isMobile) return
  // The keyboard takes the rest.
  await page.setViewportSize({ width: 390, height: 500 })
  await onTop(page).getByPlaceholder('Search Team Members').pressSequentially('sun')
  await expect(people).toHaveText([/Sunil/])
  await expect(people).toBeInViewport({ ratio: 0.9 })
})

test('whoever writes a visit reads why it has no position, and marks it on the map', async ({ page, context, system }) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, { 'SVR.enabled': true })
  await context.clearPermissions()
  await openFolder(page, firm, 'Field Automation', 'SVR', 'Site Visit Reports')
  await chooseAction(page, 'New Site Visit Reports')
  const place = field(page, 'location')
  await expect(place).toContainText('Allow "Location"')
  await place.getByRole('button', { name: 'Show on the map' }).click()
  await expect(page.getByText('Your position cannot be found. Please tap the map.')).toBeVisible()
  await onTop(page).locator('.leaflet-container').click()
  await press(page, 'Back')
  const question = page.getByRole('alertdialog')
  await expect(question).toContainText('Leave without saving this location?')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await press(page, 'SAVE')
  await expect(place).toContainText('set by hand')
  await expect(place).not.toContainText('Allow')
})

test('reports of a day begin with today, also in an app that has been open since yesterday', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, { 'SVR.enabled': true })
  await create(firm.ask, 'employees', 'Asha', { employeeName: 'Asha', groups: ['team'] })
  await page.clock.install()
  await openFolder(page, firm, 'Field Automation', 'SVR', 'Site Visit Reports')
  const dayOf = (time: number) =>
    new Date(time + 330 * minute)
      .toISOString()
      .slice(0, 10)
      .split('-')
      .reverse()
      .join('-')
      .replace(/20(..)$/, '$1')
  const dated = async (report: string, date: string, ...buttons: string[]) => {
    await chooseAction(page, report)
    await expect(onTop(page)).toContainText(date)
    for (const name of buttons) await press(page, name)
    await expect(onTop(page)).toContainText(date)
    await page.goBack()
  }
  const tomorrow = Date.parse(`${await today()}T12:00:00+05:30`) + 24 * 60 * minute
  const reports = async (time: number, ...buttons: string[]) => {
    await dated('SVR Report', dayOf(time), ...buttons)
    await openSettings(page, 'Contacts')
    await dated('Distance and Visit Report', dayOf(time), ...buttons)
    await dated('User Tracking Report', `TO  ${dayOf(time)}`, ...(buttons.length > 0 ? ['Filters', 'Show Report'] : []))
    await page.goBack()
    await page.goBack()
  }
  await reports(Date.now(), 'Filters', 'Configure')
  await page.clock.setSystemTime(tomorrow)
  await reports(tomorrow)
})

test('a chart on a map shows the way, the sites with who was there, and photos', async ({ page, system }) => {
  page.on('dialog', () => expect('a script ran').toBe(''))
  const firm = await makeFirm(system)
  await create(firm.ask, 'partners', markup, { locationItems: [siteAt(gate, 'Gate'), siteAt(dock, 'Dock 4')] })
  await track(firm.ask, 'guards', 'enforced')
  const asha = await hire(system, firm, `Asha ${markup}`)
  const start = startOfLast(50)
  const onTheWay = (share: number): Place => [gate[0] + (dock[0] - gate[0]) * share, gate[1]]
  for (let at = 0; at <= 50; at++) await asha.isAt(onTheWay(Math.min(1, Math.max(0, (at - 10) / 20))), start + at * minute)
  await asha.verify(dock)

  await openFolder(page, firm)
  await openSettings(page, 'Contacts')
  await chooseAction(page, 'Reports')
  await field(page, 'form').getByRole('combobox').selectOption({ label: 'Map View' })
  await onTop(page).getByLabel('Route').check()
  await field(page, 'aggBy').getByRole('button').click()
  await field(page, 'route').getByRole('combobox').selectOption({ label: 'Visits' })
  await press(page, 'Done')
  await press(page, 'Configure')
  const legend = onTop(page).locator('.legend')
  await expect(legend).toContainText(`Asha ${markup} 8.9 km`)

  await press(page, 'Export')
  const downloading = page.waitForEvent('download')
  await press(page, 'GO')
  const file = await (await downloading).path()
  expect((await readSheet(file, 'Routes'))[1]!.slice(0, 2)).toEqual([`Asha ${markup}`, '8.86 Kms'])
  expect((await readSheet(file, 'Visits')).slice(1)).toEqual([
    [markup, `Asha ${markup}`, 'Gate', 1, 0.17],
    [markup, `Asha ${markup}`, 'Dock 4', 1, 0.33],
  ])

  // Of two parts that are asked for at once the later one counts, also when its answer comes first.
  let delay = 1500
  await page.route('**/reports/addressbook', async (route) => {
    const wait = delay
    delay = 0
    await new Promise((resolve) => setTimeout(resolve, wait))
    await route.continue().catch(() => {})
  })
  const end = onTop(page).getByRole('slider', { name: 'To' })
  await end.press('Home')
  await end.press('End')
  await page.waitForTimeout(2000)
  await expect(legend).toContainText('8.9 km')
  await end.press('PageDown')
  await expect(legend).toContainText('No GPS data found')
  await end.press('End')
  await expect(legend).toContainText('8.9 km')

  await onTop(page).locator('.person-pin.record .drop').click()
  const popup = onTop(page).locator('.leaflet-popup')
  await expect(popup.locator('img')).toHaveJSProperty('complete', true)
  await popup.getByRole('button', { name: 'Preview' }).click()
  await expect(onTop(page).getByRole('heading', { level: 1 })).toContainText('Edit Row')
  await expect(field(page, 'employeeId')).toContainText('Asha')
  await page.goBack()

  await onTop(page).locator('.visited-site').last().click()
  await expect(onTop(page).getByRole('row', { name: 'Gate 1 0.17' })).toBeVisible()
})
