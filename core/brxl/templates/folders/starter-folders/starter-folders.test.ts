import { describe, expect, it } from 'vitest'
import { starterFolders } from '.'
import { number, starterFolder, statusMove, text, unnumbered } from './starter-folder'

/** All that there will ever be, in the order in which a business receives them. */
const known =
  'blank employees partners businessdocs products SVR recruitment holidays salarystructuregroups salarystructure contracts allocation attendance attendancesheets advance reimbursements arrears deductions payslips invoices orders pendingtxns notifications quotations inventoryAdjustments purchase media printTemplate leaves uploadData district businesspolicy esiPolicyMap AV photoevidence'.split(
    ' ',
  )

it('the catalogue keeps its order', () => {
  const ids = starterFolders().map(({ doctypeId }) => doctypeId)
  expect(ids).toEqual(known.filter((id) => ids.includes(id)))
})

it('everybody who asks gets his own', () => {
  expect(starterFolders()).toEqual(starterFolders())
  expect(starterFolders()[0].config.txn).not.toBe(starterFolders()[0].config.txn)
})

describe('a starter folder', () => {
  const row = { id: 'visits', label: 'Visits', canDisable: true, canShare: true, copyFrom: true, allowOfflineOperation: false }
  const folder = (fields: ReturnType<typeof text>[]) => starterFolder(() => ({ row, fields, txns: [] }))()

  it('numbers its fields, but for those that have a number or want none', () => {
    const { customField } = folder([
      text('top', 'Top', { displayOrder: -3 }),
      text('a', 'A'),
      unnumbered(text('b', 'B')),
      number('c', 'C', { displayOrder: null }),
      text('d', 'D'),
    ]).config
    const orders = Object.values(customField ?? {}).map((field) => ('displayOrder' in (field ?? {}) ? field?.displayOrder : 'none'))
    expect(orders).toEqual([-3, 1, 'none', null, 2])
  })

  it('keeps the later of two fields with one id', () => {
    expect(folder([text('a', 'First'), text('a', 'Second')]).config.customField?.a?.label).toBe('Second')
  })
})

it('a status move stands on the ids of options', () => {
  const move = (from: string | string[]) => statusMove('approve', 'Approve', { status: 'state', from, to: 'approved' })
  expect(move('applied')).toMatchObject({ conditions: 'state.id == "applied"', actions: 'state = "approved" ;' })
  expect(move(['applied', 'rejected']).conditions).toBe('state.id containedIn ["applied","rejected"]')
})
