/*
 * Checks which customer an allocation belongs to, with the contract's customer set against the
 * allocation's own.
 */
import type { ValuesOf } from 'core/brxl/records'
import { expect, it } from 'vitest'
import { customerOf } from './customer-shifts'

const [before, now] = [{ id: 1 }, { id: 2 }]
/**
 * The contract arrives as a picked record with its fields inside; without a `customerId` it stands
 * for a reader who is not told.
 */
const contract = (customFields: object) => [{ id: 90, attributes: { customFields } }]

it.each([
  ['that of the contract, which has passed to another since', contract({ customerId: [now] }), [before], now],
  ['its own for who is not told that of the contract', contract({}), [before], before],
  ['that of the contract for older ones, which name only this', contract({ customerId: [now] }), undefined, now],
])('the customer of an allocation is %s', (_name, contractId, customerId, expected) => {
  expect(customerOf({ contractId, customerId } as ValuesOf<'allocation'>)).toEqual(expected)
})
