import { valuesOf } from 'core/utils/vyx-utility/record-values'
import {
  acceptFolder,
  chooseAction,
  create,
  createLeave,
  field,
  lines,
  makePartners,
  openFolder,
  press,
  rows,
  typeDate,
  type Values,
} from './folders'
import { makeFirm, onTop, readMessage, tile, today } from './people'
import { expect, test } from './system'

test('leaves are approved together, and the copy of one is a new leave', async ({ page, system }) => {
  const firm = await makeFirm(system)
  for (const name of ['One', 'Two', 'Three', 'Four']) await createLeave(firm.ask, name)
  const applied: Values[] = []
  page.on('request', (request) => request.url().endsWith('/txn/apply?shared=1') && applied.push(request.postDataJSON()))

  await openFolder(page, firm, 'Attendance', 'Leaves')
  await onTop(page).getByRole('button', { name: 'Select several' }).click()
  for (const name of ['One', 'Two', 'Three']) await rows(page).filter({ hasText: name }).click()
  await expect(onTop(page)).toContainText('3 selected')
  await chooseAction(page, 'Approve')
  await expect(page.getByText('"Approve" is done for 3 Leaves.')).toBeVisible()
  await expect(rows(page).filter({ hasText: 'Approved' })).toHaveCount(3)
  await expect(rows(page).filter({ hasText: 'Four' })).toContainText('Created')
  expect(applied).toHaveLength(1)
  expect(applied[0]!.id).toHaveLength(3)

  await onTop(page).getByRole('button', { name: 'Select several' }).click()
  await rows(page).filter({ hasText: 'One' }).click()
  await expect(onTop(page).getByRole('button', { name: 'Edit', exact: true })).toBeVisible()
  await expect(onTop(page).getByRole('button', { name: 'Approve', exact: true })).toHaveCount(0)
  await onTop(page).getByRole('button', { name: 'End selection' }).click()

  await rows(page).filter({ hasText: 'One' }).click({ delay: 700 })
  await page.getByRole('menuitem', { name: 'Copy as New' }).click()
  await onTop(page).getByLabel('Name', { exact: true }).fill('One again')
  await onTop(page).getByRole('button', { name: 'Save' }).click()
  await expect(rows(page)).toHaveCount(5)
  await expect(rows(page).filter({ hasText: 'One again' })).toContainText('Created')
})

test('what colleagues have done meanwhile keeps nobody from approving the others', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const leaves = []
  for (const name of ['One', 'Two', 'Three', 'Four']) leaves.push(await createLeave(firm.ask, name))
  await openFolder(page, firm, 'Attendance', 'Leaves')
  await onTop(page).getByRole('button', { name: 'Select several' }).click()
  for (const name of ['One', 'Two', 'Three', 'Four']) await rows(page).filter({ hasText: name }).click()
  for (const [at, txnId] of ['reject', 'approve', 'delete'].entries())
    await firm.ask('/txn/apply', { txnId, id: leaves[at + 1]!.id, doctypeId: 'leaves', userInput: {} })
  await chooseAction(page, 'Approve')
  const status = page.getByRole('alertdialog')
  await expect(status.getByRole('row').filter({ hasText: `Leaves ${leaves[2]!.id}` })).toContainText('A colleague may have been faster.')
  await expect(status).toContainText('3 of 4 changes were not saved.')
  await status.getByRole('button', { name: 'OK' }).click()
  await expect(rows(page)).toHaveCount(3)
  for (const [name, state] of Object.entries({ One: 'Approved', Two: 'Rejected', Three: 'Approved' }))
    await expect(rows(page).filter({ hasText: name })).toContainText(state)
})

test('the last line of a row on a phone is whole', async ({ page, system, isMobile }) => {
  test.skip(!isMobile, 'A desk has one line for each record.')
  const firm = await makeFirm(system)
  await create(firm.ask, 'advance', 'Bicycle', { month: '12', year: '2026', advance: 5000, emi: 500 })
  await page.setViewportSize({ width: 360, height: 640 })
  await openFolder(page, firm, 'Employees', 'Loan/Advance')
  await expect(rows(page).getByText('500.00', { exact: true })).toBeInViewport({ ratio: 0.95 })
})

test('who may see no payslips does not read that there are none', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'employees', 'ravi', { employeeName: 'Ravi', password: firm.password, groups: ['team'] })
  await openFolder(page, { ...firm, admin: 'ravi' }, 'Payslips')
  await expect(onTop(page)).toContainText('No Payslips that you may see.')
})

test('somebody without administrator rights keeps a view, and a colleague finds it', async ({ page, system }) => {
  const day = await today()
  const firm = await makeFirm(system)
  const { ask } = firm
  const { businessId } = (await ask('/shells/list')).result[0].env
  const permissions = 'env.employee.groups contains "team"'
  const txn = Object.fromEntries(
    ['view', 'list'].map((id) => [`folders.folder.${businessId}.contracts.txn.${id}`, { id, label: id, permissions }]),
  )
  await ask('/settings/applyTransaction', { txnId: 'edit', userInput: { edits: txn, scope: 'business' } })
  const supervisors = ['ravi', 'mina']
  for (const name of supervisors) await create(ask, 'employees', name, { employeeName: name, password: firm.password, groups: ['team'] })
  const [mill, bank] = [await create(ask, 'partners', 'North Mill'), await create(ask, 'partners', 'City Bank')]
  for (const [name, customer] of Object.entries({ 'Main gate': mill, 'Back gate': mill, Vault: bank }))
    await create(ask, 'contracts', name, { customerId: [customer.id] })

  await openFolder(page, { ...firm, admin: 'ravi' }, 'Partners', 'Contracts')
  await expect(rows(page)).toHaveCount(3)
  await chooseAction(page, 'Filter')
  await onTop(page).locator('[data-field=customerId]').getByRole('button').first().click()
  await onTop(page).getByText('North Mill').click()
  await typeDate(onTop(page).getByLabel('Date', { exact: true }), day)
  await onTop(page).getByLabel('Order By').selectOption({ label: 'Name' })
  await onTop(page).getByLabel('Direction').selectOption({ label: 'Asc' })
  await onTop(page).getByRole('button', { name: 'Save Filters' }).click()
  await onTop(page).getByRole('button', { name: 'Save', exact: true }).click()
  expect(await readMessage(page)).toBe('Please enter a name or select one in the list')
  await onTop(page).getByLabel('Filter Id').fill('mill')
  await onTop(page).getByLabel('Title').fill('Mill today')
  await onTop(page).getByRole('button', { name: 'Save', exact: true }).click()
  await expect(rows(page)).toHaveText([/Back gate/, /Main gate/])
  await page.reload()
  await expect(rows(page)).toHaveText([/Back gate/, /Main gate/])

  await page.evaluate(() => localStorage.clear())
  await openFolder(page, { ...firm, admin: 'mina' }, 'Partners', 'Contracts')
  await expect(rows(page)).toHaveCount(3)
  await chooseAction(page, 'Mill today')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Contracts ( Mill today )')
  await expect(rows(page)).toHaveText([/Back gate/, /Main gate/])
  await page.reload()
  await expect(rows(page)).toHaveText([/Back gate/, /Main gate/])
  await chooseAction(page, 'Filter')
  await expect(onTop(page).locator('[data-field=customerId]')).toContainText('North Mill')
})

test('a save whose answer is lost, or that is pressed twice, makes one record', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Business', 'Business Holidays')
  await expect(onTop(page)).toContainText('No Business Holidays yet.')
  await onTop(page).getByRole('button', { name: 'New Business Holidays' }).last().click()
  const name = onTop(page).getByLabel('Name', { exact: true })
  const save = onTop(page).getByRole('button', { name: 'Save' })
  await name.fill('Diwali')
  await page.route('**/txn/apply', async (route) => {
    await route.fetch()
    await route.abort()
  })
  await save.click()
  expect(await readMessage(page)).toBe('No network connection\nNothing is lost: try again when you are back.')
  await expect(name).toHaveValue('Diwali')
  await page.unroute('**/txn/apply')
  await name.fill('Diwali and Puja')
  await save.dblclick()
  await expect(rows(page)).toHaveText([/Diwali and Puja/])
  const { rowCount } = await firm.ask('/txn/list', { filters: { doctypeId: 'holidays' } })
  expect(rowCount).toBe(1)

  await chooseAction(page, 'New Business Holidays')
  await onTop(page).getByLabel('Name', { exact: true }).fill('Holi')
  await onTop(page).getByRole('button', { name: 'Save' }).dblclick()
  await expect(rows(page)).toHaveText([/Holi/, /Diwali and Puja/])
})

test('every folder opens, and says so when it is empty', async ({ page, system }) => {
  const said = /No [^.]+ yet|No records here|Nobody is allocated|Only the phone app keeps records|\[ ?\d+ ?\]|1 \/ \d+/
  const problems: string[] = []
  page.on('pageerror', ({ message }) => problems.push(message))
  await openFolder(page, await makeFirm(system))
  for (const container of ['Employees', 'Partners', 'Attendance', 'Products', 'Business']) {
    await tile(page, container).click()
    await expect(onTop(page).getByRole('heading', { level: 1, name: container })).toBeVisible()
    const folders = await onTop(page).getByRole('main').getByRole('button').allInnerTexts()
    for (const folder of folders.map((name) => name.trim())) {
      await tile(page, folder).click()
      await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText(folder)
      await expect(onTop(page).getByRole('main')).toContainText(said)
      await press(page, 'Home')
      await tile(page, container).click()
    }
    await press(page, 'Back')
  }
  expect(problems).toEqual([])
})

test('a long list is walked by keyboard, jumped through and searched', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Business', 'District')
  const position = onTop(page).getByTestId('position')
  await expect(position).toHaveText(/^1 \/ 7\d\d$/)
  await rows(page).first().focus()
  await page.keyboard.press('End')
  await expect(position).toHaveText(/^7\d\d \/ 7\d\d$/)
  await page.keyboard.press('Home')
  await expect(position).toHaveText(/^1 \//)
  expect(await rows(page).count()).toBeLessThan(100)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect(onTop(page).getByRole('heading', { level: 1, name: 'Edit District' })).toBeVisible()
  const id = await onTop(page).locator('[data-field=id]').innerText()
  await onTop(page).getByRole('button', { name: 'Back' }).click()

  await onTop(page).getByRole('searchbox').fill(id.replace(/\D+/g, ''))
  await expect(position).toHaveText('1 / 1')
  await onTop(page).getByRole('searchbox').fill('1')
  await expect(onTop(page)).toContainText('No District match this search.')
  await onTop(page).getByRole('searchbox').fill('Pune')
  await expect(onTop(page)).toContainText('District are searched by number. For names use "Filter".')
})

test('in a folder that another firm shares everything reaches that firm, and the own one stays untouched', async ({ page, system }) => {
  const { owner, partner, offer } = await makePartners(system)
  await create(owner.ask, 'holidays', 'Day of the owner')
  await create(partner.ask, 'holidays', 'Day of the partner')
  await offer('holidays', { txns: ['list', 'view', 'create', 'edit'] })
  await acceptFolder(partner.ask)
  const namesOf = async ({ ask }: typeof owner) =>
    (await ask('/txn/list', { filters: { doctypeId: 'holidays' } })).result.map(({ name }: { name: string }) => name)

  await openFolder(page, partner, 'Partners')
  await onTop(page)
    .getByRole('button', { name: `Guards of ${owner.handle}` })
    .click()
  await onTop(page).getByRole('button', { name: 'Business Holidays' }).click()
  await expect(rows(page)).toHaveText([/Day of the owner/])
  await rows(page).click()
  await onTop(page).getByLabel('Name', { exact: true }).fill('Diwali')
  await onTop(page).getByRole('button', { name: 'Save' }).click()
  await expect(rows(page)).toHaveText([/Diwali/])
  await rows(page).click({ delay: 700 })
  await page.getByRole('menuitem', { name: 'Copy as New' }).click()
  await onTop(page).getByLabel('Name', { exact: true }).fill('Holi')
  await onTop(page).getByRole('button', { name: 'Save' }).click()
  await expect(rows(page)).toHaveText([/Holi/, /Diwali/])
  await press(page, 'Select several')
  await rows(page).filter({ hasText: 'Diwali' }).click()
  await chooseAction(page, 'Edit')
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('Diwali')
  await onTop(page).getByLabel('Name', { exact: true }).fill('Diwali Puja')
  await press(page, 'Save')
  await expect(rows(page)).toHaveText([/Holi/, /Diwali Puja/])
  expect(await namesOf(owner)).toEqual(['Holi', 'Diwali Puja'])
  expect(await namesOf(partner)).toEqual(['Day of the partner'])
})

test('whom a record names in a folder that another firm keeps for itself has no button that opens him', async ({ page, system }) => {
  const { owner, partner, offer } = await makePartners(system)
  const ravi = await create(owner.ask, 'employees', 'Ravi', { employeeName: 'Ravi' })
  await create(owner.ask, 'leaves', 'Of Ravi', { employeeId: [ravi.id] })
  await offer('leaves', { txns: ['list', 'view', 'edit'] })
  await acceptFolder(partner.ask)
  await openFolder(page, partner, 'Partners', `Shared with you Guards of ${owner.handle}`, 'Shared with you Leaves')
  await rows(page).click()
  await expect(field(page, 'employeeId').getByRole('button', { name: 'Remove' })).toBeVisible()
  await expect(field(page, 'employeeId').getByRole('button', { name: 'Open' })).toHaveCount(0)
})

test('a name that looks like markup is shown, searched and picked as it stands', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const name = '"><b onclick=alert(1)>{{ 6 * 7 }}</b>'
  await create(firm.ask, 'partners', name, { groups: ['customers'], locationItems: [{ locationCode: name }] })
  await create(firm.ask, 'partners', 'Another', { groups: ['customers'] })
  await openFolder(page, firm, 'Partners', 'Customers')
  await onTop(page).getByRole('searchbox').fill('onclick=alert(1)>{{')
  await expect(onTop(page).getByTestId('position')).toHaveText('1 / 1')
  await expect(rows(page)).toContainText(name)
  await rows(page).click()
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue(name)
  await expect(lines(page, 'locationItems')).toContainText(name)
  await press(page, 'Back')
  await press(page, 'Back')

  await tile(page, 'Contracts').click()
  await chooseAction(page, 'New Contracts')
  await field(page, 'customerId').getByRole('button').click()
  await onTop(page).getByRole('searchbox').fill('{{ 6 * 7 }}')
  await expect(onTop(page).getByTestId('position')).toHaveText('1 / 1')
  await rows(page).click()
  await expect(field(page, 'customerId')).toContainText(name)
  await field(page, 'contractItems').getByRole('button', { name: '+ Add' }).click()
  await expect(field(page, 'locationCode').getByRole('option')).toHaveText(['--Select--', name])
})

test('a marker on the map stays when other values are saved', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const marker = { type: 'FeatureCollection', features: [{ type: 'Feature', properties: { name: 'Main gate', auto: false } }] }
  await create(firm.ask, 'partners', 'Mill', { groups: ['customers'], locationItems: [{ locationCode: 'Gate', location: marker }] })
  await openFolder(page, firm, 'Partners', 'Customers')
  await rows(page).click()
  await lines(page, 'locationItems').click()
  await expect(field(page, 'location')).toContainText('Main gate')
  await onTop(page).getByLabel('City').fill('Pune')
  await press(page, 'Done')
  await press(page, 'Save')
  await expect(rows(page)).toContainText('Pune')
  const [partner] = (await firm.ask('/txn/list', { filters: { doctypeId: 'partners' } })).result
  expect(valuesOf(partner).locationItems).toMatchObject([{ locationCode: 'Gate', city: 'Pune', location: marker }])
})

test('a view that somebody has saved carries nothing that his colleagues see to another site', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { businessId } = (await firm.ask('/shells/list')).result[0].env
  const wayOut = (value: string, text: string) =>
    // A browser can make nothing of the first one.
    `<a href="https://">Map</a> <a href="https://elsewhere.example/{{ ${value} }}">${text}</a> <a href="tel:100">Call</a>`
  const views = {
    advance: { template: 'list', previewTemplate: wayOut('row.attributes.customFields.advance', '{{ row.name }}') },
    leaves: { template: 'grid', displayProperties: { headerTemplate: wayOut('dataArray[0].name', 'All leaves') } },
  }
  await create(firm.ask, 'advance', 'Diwali', { month: '12', year: '2026', advance: 5000, emi: 500 })
  await createLeave(firm.ask, 'Diwali')
  for (const [doctypeId, view] of Object.entries(views)) {
    const edits = { [`resources.filter.${businessId}.${doctypeId}`]: { title: 'Usual', doctypeId, default: true, ...view } }
    await firm.ask('/settings/applyTransaction', { txnId: 'create', userInput: { edits, scope: 'business' } })
  }
  await openFolder(page, firm, 'Attendance', 'Leaves')
  await expect(onTop(page).getByText('All leaves')).toBeVisible()
  await expect(onTop(page).getByRole('link')).toHaveText(['Call'])
  for (const name of ['Home', 'Employees', 'Loan/Advance']) await press(page, name)
  await expect(rows(page).getByRole('link')).toHaveText(['Call'])
  await rows(page).getByText('Diwali').click()
  await expect(field(page, 'advance')).toBeVisible()
})
