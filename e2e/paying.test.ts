import { linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { readSheet } from 'read-excel-file/node'
import { chooseAction, create, field, openFolder, pick, press, rows, type Values } from './folders'
import { type Ask, makeFirm, onTop, readMessage, tile } from './people'
import { expect, test } from './system'

const at = (date: string) => `${date}T00:00:00+05:30`

/** Guards at "Dock 4" for August 2026; the last one on a shift without times. */
async function makeGuards(ask: Ask, names: string[]) {
  const guard = await create(ask, 'products', 'Guard')
  const site = 'Dock 4'
  const customer = await create(ask, 'partners', 'Harbour', {
    locationItems: [{ locationCode: site, state: 'Maharashtra' }],
    shiftItems: [
      { locationCode: site, shiftCode: 'E', inTime: '0360', outTime: '0840' },
      { locationCode: site, shiftCode: 'N' },
    ],
  })
  const group = await create(ask, 'salarystructuregroups', '', { designation: [guard.id], basicSalary: 12000 })
  const contract = await create(ask, 'contracts', 'Harbour', {
    customerId: [customer.id],
    contractPeriod: { min: at('2026-01-01'), max: at('2026-12-31') },
    contractItems: [{ locationCode: site, designation: [guard.id], shiftCode: 'E', qty: 9, salarystructureGroupId: [group.id] }],
  })
  for (const name of names) {
    const employee = await create(ask, 'employees', name, { employeeName: name, groups: ['team', 'guards'] })
    const run: Values = { min: at('2026-08-01'), max: at('2026-08-31'), shiftCode: name === names.at(-1) ? 'N' : 'E', shiftType: 'regular' }
    await create(ask, 'allocation', '', {
      contractId: [contract.id],
      employeeId: [employee.id],
      designation: [guard.id],
      locationCode: site,
      allocationPeriod: [run],
    })
  }
}

/** Gives the shift the times that it was entered without. */
async function mendShift(ask: Ask) {
  const { result } = await ask('/txn/list', { filters: { doctypeId: 'partners', name: 'Harbour' } })
  const [partner] = result
  const shiftItems = linesOf(valuesOf(partner).shiftItems).map((shift) => ({ ...shift, inTime: '0360', outTime: '0840' }))
  await ask('/txn/apply', {
    txnId: 'edit',
    id: partner.id,
    doctypeId: 'partners',
    userInput: { attributes: { customFields: { shiftItems } } },
  })
}

test('a month is paid in one go, and who could not be paid is named and paid later', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await makeGuards(firm.ask, ['Ravi Kumar', '<img src=x onerror=alert(1)>', 'Om'])
  await openFolder(page, firm, 'Payslips')
  await chooseAction(page, 'Generate Payroll')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Generate Payroll')
  await expect(onTop(page).getByText('ESI 1.75 % and 4.75 %, changed in "Business Policy".')).toBeVisible()
  await field(page, 'month').getByRole('combobox').selectOption({ label: 'Aug' })
  await field(page, 'year').getByRole('combobox').selectOption({ label: '2026' })
  await press(page, 'Ok')
  const result = onTop(page).getByRole('status')
  await expect(result).toContainText('2 created, 1 not made')
  const people = result.locator('tbody tr')
  await expect(people).toContainText(['Shift N has no times at Dock 4.', 'Ravi Kumar', '<img src=x'])

  await mendShift(firm.ask)
  await pick(page, 'employeeId', 'Om')
  await press(page, 'Done')
  await press(page, 'Ok')
  await expect(result).toContainText('1 created')
  await expect(people).toHaveText(['OmCreated'])
  await expect(onTop(page).getByText('Before: 2 created, 1 not made')).toBeVisible()
  await press(page, 'Cancel')
  await expect(rows(page)).toHaveCount(3)

  await chooseAction(page, 'Payslip Model')
  await press(page, 'Ok')
  expect(await readMessage(page)).toMatch(/^There are no payslips for /)
  await field(page, 'month').getByRole('combobox').selectOption({ label: 'Aug' })
  await field(page, 'year').getByRole('combobox').selectOption({ label: '2026' })
  const downloading = page.waitForEvent('download')
  await press(page, 'Ok')
  const register = await readSheet(await (await downloading).path())
  const names = register.map((line) => line[1]).filter((name) => ['Om', 'Ravi Kumar'].includes(String(name)))
  expect(names).toEqual(['Ravi Kumar', 'Om'])
  await expect(rows(page)).toHaveCount(3)

  await onTop(page).getByRole('button', { name: 'Home' }).click()
  await tile(page, 'Partners').click()
  await tile(page, 'Contracts').click()
  await rows(page).first().click()
  await press(page, 'Generate Payslips')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Generate Payroll')
  await field(page, 'month').getByRole('combobox').selectOption({ label: 'Aug' })
  await field(page, 'year').getByRole('combobox').selectOption({ label: '2026' })
  await press(page, 'Ok')
  await expect(result).toContainText('3 updated')
})
