import { expect, it } from 'vitest'
import { sharedTxns } from './sharing'

const groupsOf = (txns: ReturnType<typeof sharedTxns>) => Object.fromEntries(Object.values(txns).map((txn) => [txn.id, txn.sharedGroups]))

it('whoever gets one step sees and prints the records, unless others were chosen for that', () => {
  const chosen = { create: { sharedGroups: ['customers'] }, edit: {}, view: {}, print: { sharedGroups: [] } }
  expect(groupsOf(sharedTxns({}, chosen))).toEqual({ create: ['customers'], edit: null, view: ['customers'], print: ['customers'] })
  const fromBlank = { create: { id: 'create' }, view: { id: 'view' } }
  expect(groupsOf(sharedTxns(fromBlank, { create: { sharedGroups: ['customers'] } }, ['create', 'view', 'print']))).toMatchObject({
    view: ['customers'],
    print: ['customers'],
  })
  const own = { view: { sharedGroups: ['customers'] }, print: { sharedGroups: ['suppliers'] } }
  expect(groupsOf(sharedTxns({}, own))).toEqual({ view: ['customers'], print: ['suppliers'] })
})

it('a rule goes along, and everything else of a transaction stays', () => {
  const stored = { view: { id: 'view', permissions: 'true' }, note: { id: 'note', sharedGroups: ['x'] } }
  expect(sharedTxns(stored, { view: { sharedPermissions: ' id > 1 ' }, print: { sharedPermissions: '' } })).toEqual({
    view: { id: 'view', permissions: 'true', sharedGroups: null, sharedPermissions: 'id > 1' },
    print: { id: 'print', sharedGroups: null, sharedPermissions: 'id > 1' },
    note: { id: 'note', sharedGroups: ['x'] },
  })
})
