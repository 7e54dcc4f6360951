import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { createDoctypes, type TxnDef } from 'core/lib/vyx-doctypes'
import { describe, expect, it } from 'vitest'
import { foldersTree } from '../folders-tree'
import { otherFolders, starterFolders } from '.'
import { number, starterFolder, statusMove, text, unnumbered } from './starter-folder'

it('every folder is delivered once and has its place in the tree', () => {
  const delivered = [...starterFolders(), ...otherFolders()].map(({ doctypeId }) => doctypeId)
  const places = foldersTree.filter(({ type }) => type === 'folder').map(({ id }) => id)
  // Nobody opens the blank one, and the way to devices and contacts is another.
  expect(delivered.sort()).toEqual(['blank', 'devices', 'addressbook', ...places].sort())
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

describe('who is offered what', () => {
  const admin = { employeeId: 5, groups: ['admin', 'team'] }
  const team = { employeeId: 6, groups: ['team'] }
  const guard = { employeeId: 7, groups: ['guards'] }
  const record = (values = {}) => ({ id: 1, attributes: { customFields: values } })

  it.each([
    ['uploadData', admin, undefined, ['view', 'list', 'rollback']],
    ['uploadData', team, record(), ['view', 'list']],
    ['businessdocs', admin, record(), ['create', 'delete', 'print', 'edit', 'view', 'list']],
    ['businessdocs', team, record(), ['print']],
    ['blank', team, record(), ['create', 'delete', 'edit', 'view', 'list']],
    ['media', team, record(), ['create', 'view', 'list', 'delete']],
    ['groups', admin, { id: 'admin', systemGroup: true }, ['edit', 'view', 'list']],
    ['groups', admin, { id: 'nightShift' }, ['edit', 'delete', 'view', 'list']],
    ['groups', team, undefined, ['view', 'list']],
    [
      'leaves',
      admin,
      record({ leaveStatus: { id: 'created' } }),
      ['create', 'delete', 'print', 'edit', 'view', 'list', 'approve', 'reject'],
    ],
    ['leaves', admin, record({ leaveStatus: { id: 'approved' } }), ['create', 'delete', 'print', 'edit', 'view', 'list']],
    ['leaves', guard, record(), ['print']],
    ['partners', admin, undefined, ['create', 'delete', 'edit', 'view', 'list', 'uploadData', 'downloadTemplate']],
    ['partners', team, record(), ['view']],
    ['partners', guard, record(), []],
    [
      'contracts',
      admin,
      record(),
      ['create', 'delete', 'print', 'edit', 'view', 'list', 'attendanceSummary', 'uploadData', 'downloadTemplate'],
    ],
    ['contracts', team, record(), ['print']],
    ['allocation', admin, record(), ['create', 'delete', 'print', 'edit', 'view', 'list', 'attendanceAndLeaves']],
    ['attendance', guard, record(), ['print']],
    ['attendancesheets', admin, record(), ['create', 'delete', 'print', 'view', 'list']],
  ])('%s: %j on %j', (doctypeId, env, row, expected) => {
    const permitted = createDoctypes().queryDoctype(newBusinessArgs(env))<TxnDef[]>(doctypeId, [{ permittedTxns: 1 }], [{ row }])
    expect(permitted?.map(({ id }) => id).sort()).toEqual(expected.sort())
  })
})
