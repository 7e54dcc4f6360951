import type { RecordOf } from 'core/brxl/records'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { chooseAction, create, field, lines, openFolder, pick, press, rows, type Values } from './folders'
import { type Ask, makeFirm, onTop, tile } from './people'
import { expect, test } from './system'

const at = (date: string, time = '00:00') => `${date}T${time}:00+05:30`

/** A firm in Maharashtra, whose guard Ravi was at "Dock 4" in August 2026: absent once, three times longer, twice on leave. */
async function guardDock(ask: Ask) {
  const { id: businessId } = (await ask('/shells/business-env-list')).result[0]
  const edits = { [`resources.profile.${businessId}.profile`]: { name: 'Guards', state: 'Maharashtra' } }
  await ask('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
  const [pune] = (await ask('/txn/list', { filters: { doctypeId: 'district', name: 'Pune' } })).result
  const guard = await create(ask, 'products', 'Guard', { productSubCategory: 'worker', taxable: true, gst: '18' })
  const site = { locationCode: 'Dock 4' }
  const customer = await create(ask, 'partners', 'Harbour', {
    locationItems: [{ ...site, state: 'Maharashtra', districtId: [pune.id] }],
    gstInItems: [{ gstIn: '27HARBOUR', state: 'Maharashtra' }],
    shiftItems: [{ ...site, shiftCode: 'E', inTime: '0360', outTime: '0840' }],
  })
  const heads = { basicSalary: 12345, da: 1310, conveyance: 655, washing: 270, bonusPolicy: 'monthly' }
  const group = await create(ask, 'salarystructuregroups', '', { designation: [guard.id], ...heads })
  const rates = { monthlyRate: 21700, from: at('2026-08-01'), oldRate: 20000 }
  const contract = await create(ask, 'contracts', 'Harbour', {
    customerId: [customer.id],
    contractPeriod: { min: at('2026-01-01'), max: at('2026-12-31') },
    contractItems: [{ ...site, designation: [guard.id], shiftCode: 'E', qty: 1, ...rates, salarystructureGroupId: [group.id] }],
    serviceChargeRate: 8,
    professionalTaxPolicy: 'stateSlabs',
    lwfDeduction: true,
  })
  const ravi = await create(ask, 'employees', 'Ravi', { employeeName: 'Ravi', groups: ['team', 'guards'] })
  const duty = { ...site, contractId: [contract.id], employeeId: [ravi.id], designation: [guard.id] }
  const run = { min: at('2026-08-01'), max: at('2026-12-31'), shiftCode: 'E', shiftType: 'regular' }
  await create(ask, 'allocation', '', { ...duty, allocationPeriod: [run] })
  const onDay = (doctypeId: string, date: string, customFields: Values = {}) =>
    ask('/txn/apply', { txnId: 'create', id: null, doctypeId, userInput: { name: 'Day', txnDate: at(date), attributes: { customFields } } })
  const attended = { ...duty, shiftCode: 'E', attendanceExceptionType: 'dailyAttendance' }
  await onDay('holidays', '2026-08-15')
  await onDay('attendance', '2026-08-12', { ...attended, attendanceType: 'A' })
  for (const date of ['2026-08-18', '2026-08-19', '2026-08-20'])
    await onDay('attendance', date, { ...attended, inTime: '0360', outTime: '0960' })
  const leavePeriod = { min: at('2026-08-24', '09:00'), max: at('2026-08-25', '18:00') }
  await create(ask, 'leaves', '', { employeeId: [ravi.id], leaveType: 'CL', leaveStatus: 'approved', leavePeriod })
  await create(ask, 'advance', '', { employeeId: [ravi.id], month: '08', year: '2026', advance: 5000, emi: 500 })
}

test('a month is paid and billed to the last paisa', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await guardDock(firm.ask)
  const result = onTop(page).getByRole('status')
  const chooseMonth = async (month: string) => {
    await field(page, 'month').getByRole('combobox').selectOption({ label: month })
    await field(page, 'year').getByRole('combobox').selectOption({ label: '2026' })
  }
  const home = () => onTop(page).getByRole('button', { name: 'Home' }).click()

  await openFolder(page, firm, 'Payslips')
  await chooseAction(page, 'Generate Payroll')
  await chooseMonth('Aug')
  await press(page, 'Ok')
  await expect(result).toContainText('1 created')
  await press(page, 'Cancel')
  await rows(page).first().click()
  await expect(field(page, 'netSalary')).toContainText('15,847.80')
  await press(page, 'Approve')
  // Its column was as wide as "created".
  const status = rows(page).getByText('approved', { exact: true })
  await expect
    .poll(() => status.evaluate((value) => value.getBoundingClientRect().width - value.parentElement!.clientWidth))
    .toBeLessThan(1)
  await home()

  await tile(page, 'Invoices').click()
  await chooseAction(page, 'Generate Invoice')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Generate Invoice')
  await chooseMonth('Aug')
  await press(page, 'Ok')
  await expect(result).toContainText('1 created')
  await press(page, 'Ok')
  await expect(result).toContainText('1 already there')
  await press(page, 'Cancel')
  await expect(rows(page)).toContainText(['21,186.90'])
  await home()

  await tile(page, 'Partners').click()
  await tile(page, 'Contracts').click()
  await rows(page).first().click()
  await press(page, 'Generate Invoices')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Generate Invoice')
  await chooseMonth('Sep')
  await field(page, 'cgstIn').getByRole('combobox').selectOption({ label: '27HARBOUR' })
  await field(page, 'expectedAttendance').getByRole('switch').click()
  await lines(page, 'invContractItems').click()
  const days = onTop(page).getByLabel('Expected Attendance Days')
  await days.selectText()
  await page.keyboard.type('15')
  await press(page, 'Done')
  await expect(lines(page, 'invContractItems')).toContainText('15.00')
  await press(page, 'Ok')
  await expect(result).toContainText('1 created')
  const { result: invoices } = await firm.ask('/txn/list', { filters: { doctypeId: 'invoices' } })
  const billed = invoices.map((invoice: RecordOf<'invoices'>) => [
    idOf(valuesOf(invoice).month),
    valuesOf(invoice).invoiceItems?.[0]?.attendanceDays,
  ])
  expect(billed.sort()).toEqual([
    ['08', 23],
    ['09', 15],
  ])
})

test('a site that a colleague adds to a contract stays when a clerk saves the rise that he was entering', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const guard = await create(firm.ask, 'products', 'Guard', { productSubCategory: 'worker' })
  const sites = ['Dock 4', 'Yard'].map((locationCode) => ({ locationCode }))
  const customer = await create(firm.ask, 'partners', 'Harbour', { locationItems: sites })
  const contractItems = sites.map((site) => ({ ...site, designation: [guard.id], qty: 1, monthlyRate: 20000 }))
  const { id } = await create(firm.ask, 'contracts', 'Harbour', { customerId: [customer.id], contractItems: contractItems.slice(0, 1) })
  await openFolder(page, firm, 'Partners', 'Contracts')
  await rows(page).first().click()
  await lines(page, 'contractItems').click()

  const userInput = { attributes: { customFields: { contractItems } } }
  await firm.ask('/txn/apply', { txnId: 'edit', id, doctypeId: 'contracts', userInput })
  await onTop(page).getByLabel('Monthly Rate', { exact: true }).selectText()
  await page.keyboard.type('21700')
  await press(page, 'Done')
  await press(page, 'Save')
  await rows(page).first().click()
  await expect(lines(page, 'contractItems')).toContainText(['21,700.00', 'Yard'])
})

test('the first invoice by hand asks for the address of the firm, and knows the only customer by itself', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const place = { locationCode: 'Dock 4', address1: '4 Pier', state: 'Maharashtra' }
  await create(firm.ask, 'partners', 'Harbour', { locationItems: [place], gstInItems: [{ gstIn: '27HARBOUR', state: 'Maharashtra' }] })
  await create(firm.ask, 'products', 'Guard', { productSubCategory: 'worker', taxable: true, gst: '18' })

  await openFolder(page, firm, 'Invoices')
  await chooseAction(page, 'New Invoices')
  const note = onTop(page).getByText('Invoices need the address and the state of your firm.')
  await note.getByRole('button', { name: 'Business Profile' }).click()
  await field(page, 'locationItems').getByRole('button', { name: 'Add' }).click()
  for (const [label, text] of Object.entries({ 'Location Code': 'Office', Address1: '1 Mill Road' })) {
    await onTop(page).getByLabel(label, { exact: true }).click()
    await page.keyboard.type(text)
  }
  await field(page, 'state').getByRole('combobox').selectOption({ label: 'Maharashtra' })
  await press(page, 'Done')
  await press(page, 'Save')
  await expect(field(page, 'customerId')).toBeVisible()
  await expect(note).toHaveCount(0)

  await pick(page, 'customerId', 'Harbour')
  await expect(field(page, 'cgstIn').getByRole('combobox')).toHaveValue('27HARBOUR')
  const type = async (label: string, text: string) => {
    await onTop(page).getByLabel(label, { exact: true }).selectText()
    await page.keyboard.type(text)
  }
  await field(page, 'invoiceItems').getByRole('button', { name: 'Add' }).click()
  await pick(page, 'designation', 'Guard')
  await type('Monthly Rate', '26000')
  await press(page, 'Done')
  await expect(field(page, 'invoiceItems')).toContainText('The amount is 0.00 until you enter "Working Days" and "Attendance Days".')
  await type('Working Days', '26')
  await lines(page, 'invoiceItems').click()
  await type('Attendance Days', '25')
  await press(page, 'Done')
  await expect(field(page, 'invoiceItems')).not.toContainText('until you enter')
  await expect(field(page, 'netPayable')).toContainText('29,500.00')
  await press(page, 'Save')
  await expect(rows(page)).toContainText(['29,500.00'])
  const [{ attributes }] = (await firm.ask('/txn/list', { filters: { doctypeId: 'invoices' } })).result
  expect(attributes.customFields).toMatchObject({
    cgstAmt: 2250,
    sgstAmt: 2250,
    igstAmt: 0,
    invoiceItems: [{ locationCode: { id: 'Dock 4' } }],
  })
})

test('an invoice that is corrected to another customer, and back, has his tax, state, GSTIN and site on screen and paper', async ({
  page,
  system,
}) => {
  const firm = await makeFirm(system)
  const { id: businessId } = (await firm.ask('/shells/business-env-list')).result[0]
  const edits = { [`resources.profile.${businessId}.profile`]: { name: 'Guards', state: 'Goa' } }
  await firm.ask('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
  const place = (locationCode: string, state: string) => ({
    locationCode,
    state,
    address1: `${locationCode} Road`,
    gstIn: `GST ${locationCode}`,
  })
  const customer = (name: string, ...places: Values[]) => create(firm.ask, 'partners', name, { locationItems: places, gstInItems: places })
  const mill = await customer('Mill', place('Panaji', 'Goa'))
  await customer('Port', place('Kochi', 'Kerala'))
  await customer('Bank', place('Margao', 'Goa'), place('Munnar', 'Kerala'))
  const guard = await create(firm.ask, 'products', 'Guard', { productSubCategory: 'worker', taxable: true, gst: '18' })
  const line = { designation: [guard.id], qty: 1, monthlyRate: 26000, attendanceDays: 26, workingHrs: 8, locationCode: 'Panaji' }
  const parties = { customerId: [mill.id], cgstIn: 'GST Panaji', cBillingState: 'Goa' }
  await create(firm.ask, 'invoices', 'August', { month: '08', year: '2026', workingDays: 26, ...parties, invoiceItems: [line] })

  const chosen = (id: string) => field(page, id).getByRole('combobox')
  const expectBilled = async (gstIn: string, state: string, site: string, [cgst, igst]: [string, string]) => {
    await expect(chosen('cgstIn')).toHaveValue(gstIn)
    await expect(chosen('cBillingState')).toHaveValue(state)
    await expect(lines(page, 'invoiceItems')).toContainText(`Guard${site}8`)
    await expect(field(page, 'cgstAmt')).toContainText(cgst)
    await expect(field(page, 'igstAmt')).toContainText(igst)
  }
  const [ownState, otherState]: [string, string][] = [
    ['2,340.00', '0.00'],
    ['0.00', '4,680.00'],
  ]
  await openFolder(page, firm, 'Invoices')
  await rows(page).click()
  await expectBilled('GST Panaji', 'Goa', 'Panaji', ownState)
  await pick(page, 'customerId', 'Port')
  await expectBilled('GST Kochi', 'Kerala', 'Kochi', otherState)
  await press(page, 'Save')
  const expectPrinted = async (...texts: string[]) => {
    await rows(page).click()
    await press(page, 'Print')
    for (const text of texts) await expect(onTop(page).locator('section')).toContainText(text)
    await page.goBack()
  }
  await expectPrinted('Kochi Road', 'GST Kochi', 'IGST on Gross Total')

  await pick(page, 'customerId', 'Bank')
  await expectBilled('', '', '', otherState)
  await chosen('cgstIn').selectOption('GST Munnar')
  await expectBilled('GST Munnar', 'Kerala', '', otherState)
  await chosen('cgstIn').selectOption('GST Margao')
  await expectBilled('GST Margao', 'Goa', '', ownState)
  await press(page, 'Save')
  await expectPrinted('Margao Road', 'GST Margao', 'CGST on Gross Total')

  await pick(page, 'customerId', 'Mill')
  await expectBilled('GST Panaji', 'Goa', 'Panaji', ownState)
  await press(page, 'Save')
  await expectPrinted('Panaji Road', 'GST Panaji', 'CGST on Gross Total')
})
