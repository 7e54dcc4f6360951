import type { FieldDef } from 'core/lib/vyx-doctypes'
import { describe, expect, it } from 'vitest'
import { txnEditorFields, txnPostValue } from './txn-editor'

const form = (selTxn: string, values = {}, shared = false) => txnEditorFields({ shared })({ doctypeId: 'visits', selTxn, values })
const editable = (fields: FieldDef[]) => fields.filter(({ readonly }) => !readonly).map(({ id }) => id)

describe('the form of a transaction', () => {
  it.each([
    ['a new one gets its texts later', 'txnCreate', {}, false, ['id', 'label']],
    ['a new system one keeps its id', 'txnCreate', { system: true }, false, ['label']],
    ['a stored one keeps its id', 'txnEdit', {}, false, ['label', 'conditionsEditor', 'permissionsEditor', 'actionsEditor']],
    ['a built-in one gets own permissions only', 'txnEdit', { system: true }, false, ['label', 'permissionsEditor']],
    ['in a shared folder only permissions', 'txnEdit', {}, true, ['permissionsEditor']],
    ['any other context is for reading', 'view', {}, false, []],
  ])('%s', (_name, selTxn, values, shared, expected) => {
    expect(editable(form(selTxn, values, shared))).toEqual(expected)
  })

  it('shows neither conditions nor actions of a shared folder', () => {
    expect(form('txnEdit', {}, true).map(({ id }) => id)).toEqual(['id', 'label', 'permissionsEditor'])
  })
})

it('stores empty entries as null and nothing that the form does not own', () => {
  const values = {
    id: 'close',
    label: 'Close',
    displayOrder: 0,
    conditions: '',
    actions: 'a = 1',
    editable: false,
    shareable: false,
    check: true,
  }
  const stored = txnPostValue({})({ doctypeId: 'resources', values })
  expect(stored).toMatchObject({ id: 'close', displayOrder: null, conditions: null, actions: 'a = 1', system: false, editable: false })
  expect(stored).not.toHaveProperty('shareable')
  expect(stored).not.toHaveProperty('check')
  expect(txnPostValue({})({ doctypeId: 'resources', values: { id: 'close' } }).editable).toBe(true)
})
