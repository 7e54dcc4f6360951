import type { Page } from '@playwright/test'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { chooseAction, configure, create, field, lines, openFolder, pick, press, rows, settingsOf, typeDate, type Values } from './folders'
import { makeFirm, onTop, readMessage } from './people'
import { expect, test } from './system'

const fill = (page: Page, label: string, text: string) => onTop(page).getByLabel(label, { exact: true }).fill(text)
const choose = (page: Page, id: string, option: string) => field(page, id).locator('select').selectOption(option)

async function addLine(page: Page, id: string, enter: () => Promise<unknown>) {
  await field(page, id).getByRole('button', { name: '+ Add' }).click()
  await enter()
  await press(page, 'Done')
}

/** What the browser posts to run transactions, from now on. */
function transactions(page: Page): Values[] {
  const posted: Values[] = []
  page.on('request', (request) => request.url().endsWith('/txn/apply') && posted.push(request.postDataJSON()))
  return posted
}

test('a contract offers the sites of its customer, and for each its own shifts', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Partners', 'Customers')
  await chooseAction(page, 'New Partners')
  await fill(page, 'Name', 'North Mill')
  for (const site of ['Gate', 'Store'])
    await addLine(page, 'locationItems', async () => {
      await fill(page, 'Location Code', site)
      await fill(page, 'City', 'Pune')
    })
  for (const [site, shift] of Object.entries({ Gate: 'Night', Store: 'Day' }))
    await addLine(page, 'shiftItems', async () => {
      await choose(page, 'locationCode', site)
      await fill(page, 'Shift', shift)
      await choose(page, 'outTime', '08:00')
    })
  await press(page, 'Save')
  await expect(rows(page)).toContainText('North Mill')

  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await onTop(page).getByRole('button', { name: 'Contracts', exact: true }).click()
  await chooseAction(page, 'New Contracts')
  await fill(page, 'Name', 'Yearly')
  await pick(page, 'customerId', 'North Mill')
  await addLine(page, 'contractItems', async () => {
    const shifts = field(page, 'shiftCode').getByRole('option')
    await choose(page, 'locationCode', 'Gate')
    await expect(shifts).toHaveText(['--Select--', 'Night'])
    await choose(page, 'shiftCode', 'Night')
    // A shift of another site does not stay.
    await choose(page, 'locationCode', 'Store')
    await expect(shifts).toHaveText(['--Select--', 'Day'])
    await expect(field(page, 'shiftCode').getByRole('combobox')).toHaveValue('')
    await choose(page, 'shiftCode', 'Day')
    // What is missing is made from its picker, and comes back picked.
    await field(page, 'designation').getByRole('button').click()
    await press(page, 'New Products')
    await fill(page, 'Name', 'Guard')
    await press(page, 'Save')
    await expect(field(page, 'designation')).toContainText('Guard')
    await fill(page, 'Qty', '3')
    await fill(page, 'Monthly Rate', '18000')
  })
  await press(page, 'Save')
  await expect(rows(page)).toContainText('Yearly')
  await page.reload()
  await rows(page).click()
  for (const text of ['Store', 'Guard', 'Day', '18,000', '54,000']) await expect(lines(page, 'contractItems')).toContainText(text)
  await expect(field(page, 'customerId')).toContainText('North Mill')
})

test('a list to pick from is still there after the same one was open above it', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'partners', 'North Mill', { groups: ['customers'] })
  await configure(firm.ask, { 'partners.customField.owner': { id: 'owner', label: 'Owner', type: 'docpicker', datasource: 'customerId' } })
  await openFolder(page, firm, 'Partners', 'Customers')
  await chooseAction(page, 'New Partners')
  const openPicker = () => field(page, 'owner').getByRole('button').first().click()
  await openPicker()
  await press(page, 'New Partners')
  await openPicker()
  await expect(rows(page)).toHaveText([/North Mill/])
  await press(page, 'Back')
  await press(page, 'Back')
  await expect(rows(page)).toHaveText([/North Mill/])
})

test('a save sends what changed, and the list behind shows it', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const [old, now] = [
    await create(firm.ask, 'employees', 'old', { employeeName: 'Old Head' }),
    await create(firm.ask, 'employees', 'new', { employeeName: 'New Head' }),
  ]
  await create(firm.ask, 'leaves', 'Summer', { employeeId: [old.id], leaveType: 'CL' })
  const posted = transactions(page)
  await openFolder(page, firm, 'Attendance', 'Leaves')
  await rows(page).click()
  await typeDate(onTop(page).getByLabel('Date', { exact: true }), '2027-03-05')
  await pick(page, 'employeeId', 'New Head')
  await fill(page, 'Name', 'Winter')
  await fill(page, 'Name', 'Summer')
  await press(page, 'Save')
  await expect(rows(page)).toContainText('New Head')
  expect(posted[0]!.userInput).toEqual({
    txnDate: '2027-03-04T18:30:00.000Z',
    attributes: { customFields: { employeeId: [now.id] } },
    before: expect.objectContaining({ attributes: { customFields: { employeeId: [old.id] } } }),
  })
})

test('an order begins with picked products, and its lines follow every change', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  await configure(
    ask,
    { siteorders: { ...(await settingsOf(ask, 'orders')), id: 'siteorders', label: 'Site Orders', enabled: true } },
    'create',
  )
  for (const [name, price] of Object.entries({ Torch: 450, Whistle: 40, Uniform: 1200 })) await create(ask, 'products', name, { price })
  const stored = async () => {
    const [order] = (await ask('/txn/list', { filters: { doctypeId: 'siteorders' } })).result
    const { orderItems = [], orderAmount } = valuesOf<any>(order)
    return [orderItems.map((line: any) => `${line.productQty} ${line.productId[0].name}`), orderAmount]
  }

  await openFolder(page, firm, 'Custom Folders', 'Site Orders')
  await chooseAction(page, 'New Site Orders')
  for (const [name, quantity] of Object.entries({ Torch: '2', Whistle: '10' })) {
    const product = onTop(page).getByRole('listitem').filter({ hasText: name })
    await product.getByRole('button', { name: 'Add' }).click()
    await expect(product.getByLabel('Qty', { exact: true })).toBeFocused()
    await page.keyboard.type(quantity)
  }
  await press(page, 'Done (2)')
  await expect(lines(page, 'orderItems')).toHaveText([/Torch.*2.*450.*900/s, /Whistle.*10.*40.*400/s])
  await expect(onTop(page).getByLabel('Order Value')).toHaveText('1,300.00')
  await press(page, 'Save')
  await expect(rows(page)).toHaveCount(1)
  expect(await stored()).toEqual([['2 Torch', '10 Whistle'], 1300])

  await rows(page).click()
  await lines(page, 'orderItems').first().click()
  await fill(page, 'Qty', '5')
  await press(page, 'Done')
  await lines(page, 'orderItems').nth(1).getByRole('button', { name: 'Remove' }).click()
  await addLine(page, 'orderItems', async () => {
    await pick(page, 'productId', 'Uniform')
    await fill(page, 'Qty', '1')
  })
  await press(page, 'Save')
  await expect(rows(page)).toContainText('3,450')
  expect(await stored()).toEqual([['5 Torch', '1 Uniform'], 3450])

  await rows(page).click()
  for (const _line of [1, 2]) await lines(page, 'orderItems').first().getByRole('button', { name: 'Remove' }).click()
  await press(page, 'Save')
  await expect(rows(page)).not.toContainText('3,450')
  expect(await stored()).toEqual([[], 0])
})

test('a value of the customer can differ for one quotation', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  await configure(ask, { 'partners.customField.city': { id: 'city', label: 'City', type: 'text' } }, 'create')
  const { customerId } = (await settingsOf(ask, 'quotations')).customField
  await configure(ask, { 'quotations.customField.customerId': { ...customerId, overrideFields: { city: true } } })
  const mill = await create(ask, 'partners', 'Mill', { city: 'Pune' })
  for (const name of ['First', 'Second']) await create(ask, 'quotations', name, { customerId: [mill.id] })
  await openFolder(page, firm, 'Partners', 'Quotations')

  /** Opens the customer of a quotation, and gives the city that stands there. */
  async function openCity(name: string) {
    await rows(page).filter({ hasText: name }).click()
    await press(page, 'Change for this record only')
    return onTop(page).getByLabel('City')
  }
  async function leave() {
    await press(page, 'Back')
    await press(page, 'Back')
  }
  async function storeCity(name: string, city: string) {
    await (await openCity(name)).fill(city)
    await press(page, 'Save')
    await press(page, 'Save')
    await expect(rows(page)).toHaveCount(2)
  }
  const overrides = async () =>
    (await ask('/txn/list', { filters: { doctypeId: 'quotations' } })).result.map(({ attributes }: any) =>
      Object.values(attributes.overrides ?? {}),
    )

  await storeCity('First', 'Goa')
  expect(await overrides()).toEqual([[], [{ attributes: { customFields: { city: 'Goa' } } }]])
  await page.reload()
  await expect(await openCity('First')).toHaveValue('Goa')
  await leave()
  await expect(await openCity('Second')).toHaveValue('Pune')
  await leave()
  await storeCity('First', 'Pune')
  expect(await overrides()).toEqual([[], []])
  expect((await ask('/txn/list', { filters: { doctypeId: 'partners' } })).result[0].attributes.customFields.city).toBe('Pune')
})

test('what stands against a save is named together, and a refusal keeps what was typed', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  const fields = {
    'holidays.customField.place': {
      id: 'place',
      label: 'Place',
      type: 'text',
      validExpr: 'place != null',
      validFailMsg: 'Place is missing',
    },
    'holidays.customField.days': { id: 'days', label: 'Days', type: 'number', validExpr: 'days > 0', validFailMsg: 'Days are missing' },
  }
  for (const [path, definition] of Object.entries(fields)) await configure(ask, { [path]: definition }, 'create')
  await configure(ask, { holidays: { ...(await settingsOf(ask, 'holidays')), constraints: 'cons.unique("place")' } })
  await openFolder(page, firm, 'Business', 'Business Holidays')
  await chooseAction(page, 'New Business Holidays')
  await press(page, 'Save')
  expect(await readMessage(page)).toBe('Please fix the following Errors: Place is missing\nDays are missing')
  await expect(onTop(page).getByLabel('Place')).toBeFocused()
  await page.keyboard.type('Pune')
  await fill(page, 'Days', '2')
  await press(page, 'Save')
  await expect(rows(page)).toHaveCount(1)

  await chooseAction(page, 'New Business Holidays')
  await fill(page, 'Name', 'Once more')
  await fill(page, 'Days', '1')
  await fill(page, 'Place', 'Pune')
  await press(page, 'Save')
  expect(await readMessage(page)).toContain('Place')
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('Once more')
  await expect(onTop(page).getByLabel('Place')).toHaveValue('Pune')
  await fill(page, 'Place', 'Goa')
  await press(page, 'Save')
  await expect(rows(page)).toHaveCount(2)
})

test('who may only view a record finds nothing that changes it', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  const view = Object.fromEntries(
    ['view', 'list'].map((id) => [`partners.txn.${id}`, { id, label: id, permissions: 'env.employee.groups contains "team"' }]),
  )
  await configure(ask, view)
  await create(ask, 'employees', 'ravi', { employeeName: 'Ravi', password: firm.password, groups: ['team'] })
  const mill = await create(ask, 'partners', 'Mill', { groups: ['customers'], locationItems: [{ locationCode: 'Gate' }], pfDeduct: true })
  const posted = transactions(page)
  let session = ''
  page.on('request', async (request) => (session = (await request.headerValue('x-odbsessid').catch(() => null)) ?? session))
  await openFolder(page, { ...firm, admin: 'ravi' }, 'Partners')
  await onTop(page).getByRole('main').getByRole('button', { name: 'Partners', exact: true }).click()
  await rows(page).click()
  await expect(field(page, 'name')).toContainText('Mill')
  const before = await onTop(page).locator('.property-page').innerText()
  await expect(onTop(page).locator('.property-page').locator('input, select, textarea')).toHaveCount(0)
  await expect(onTop(page).getByRole('button', { name: /Save|Add|Remove/ })).toHaveCount(0)
  for (const id of ['groups', 'pfDeduct', 'name', 'createdBy']) {
    await field(page, id).locator('.control').click()
    await page.keyboard.type('x ')
  }
  await page.keyboard.press('Control+s')
  await lines(page, 'locationItems').click()
  await expect(onTop(page).locator('.property-page').locator('input, select, textarea')).toHaveCount(0)
  await press(page, 'Back')
  expect(await onTop(page).locator('.property-page').innerText()).toBe(before)
  expect(posted).toEqual([])
  const change = { txnId: 'edit', id: mill.id, doctypeId: 'partners', userInput: { name: 'Bank' } }
  const sent = await page.request.post('/txn/apply', { headers: { 'x-odbsessid': session }, data: change })
  expect(sent.status()).toBe(403)
})

test('a figure that is only read stands in line with those in boxes', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'On a phone all that is only read ends at the edge.')
  const firm = await makeFirm(system)
  await create(firm.ask, 'salarystructure', 'Usual', { basicSalary: 15000 })
  await openFolder(page, firm, 'Employees', 'Salary Structure')
  await rows(page).click()
  const lastDigit = (id: string) =>
    field(page, id)
      .locator('.box, .locked-value')
      .evaluate((figure) => {
        const { paddingRight, borderRightWidth } = getComputedStyle(figure)
        return figure.getBoundingClientRect().right - Number.parseFloat(paddingRight) - Number.parseFloat(borderRightWidth)
      })
  expect(Math.abs((await lastDigit('hra')) - (await lastDigit('basicSalary')))).toBeLessThan(2)
})
