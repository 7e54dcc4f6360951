import { createDoctypes } from 'core/lib/vyx-doctypes'
import { sampleBusiness } from 'core/lib/vyx-doctypes/testing/business'
import { expect, it } from 'vitest'
import { closedBySteps } from './txn-plan'

const field = (id: string, keys: object = {}) => ({ [id]: { id, label: id, type: 'text', ...keys } })
const step = (id: string, actions: string, keys: object = {}) => ({ [id]: { id, label: id, permissions: 'true', actions, ...keys } })
const vehicles = {
  id: 'vehicles',
  templateId: 'tracking',
  enabled: true,
  customField: { ...field('state'), ...field('owner'), ...field('note'), ...field('total', { expr: 'total = 1' }) },
  txn: {
    ...step('approve', 'state = "approved"; total = 2', { conditions: 'state == "asked"' }),
    ...step('hand', 'owner = "firm"; note = userInput', { permissions: 'envGroups contains "admin"' }),
  },
}
const closed = closedBySteps(createDoctypes(), sampleBusiness({ folders: { vehicles }, env: { groups: ['team'] } }))
const record = (customFields: object) => ({ attributes: { customFields } })
const paths = (...ids: string[]) => new Set(ids.map((id) => `attributes.customFields.${id}`))

it('closes what only steps change, and leaves open what they ask for and what the folder computes', () => {
  expect(closed('vehicles', 'edit', record({}), {})).toEqual(paths('state', 'owner'))
})

it('lets a new record begin where its maker could take it, also when he has chosen that already', () => {
  const opened = record({ state: 'asked' })
  expect(closed('vehicles', 'create', record({ state: 'approved' }), opened)).toEqual(paths('owner'))
  expect(closed('vehicles', 'create', opened, record({ state: 'old' }))).toEqual(paths('state', 'owner'))
})

it('closes the number that a new record gets by itself, for as long as it has none', () => {
  const create = step('create', 'no = seq.nextval("noSeq", "no = nextval"); made = true')
  const bills = { ...vehicles, id: 'bills', customField: { ...field('no'), ...field('made') }, txn: create }
  const closed = closedBySteps(createDoctypes(), sampleBusiness({ folders: { bills }, env: { groups: ['team'] } }))
  expect(closed('bills', 'create', record({}), {})).toEqual(paths('no'))
  expect(closed('bills', 'edit', record({}), {})).toEqual(paths())
})
