import { expect, it } from 'vitest'
import type { DeployedContract, Deployment } from './deployment'
import { day } from './testing'
import { daysUnemployed } from './unemployed-days'

it.each([
  ['on the day itself', '2027-01-31T09:00:00.000Z', [day('2027-01-31')]],
  ['two weeks ahead', '2027-01-15T09:00:00.000Z', []],
])('who has left was on duty later by what was entered %s', (_when, lastModified, expected) => {
  const employeeId = [{ id: 1, name: 'Asha', attributes: { customFields: { dateOfLeaving: day('2027-01-20') } } }]
  const customFields = { employeeId, attendanceType: { id: 'P' } }
  const attRows = [{ id: 2, txnDate: day('2027-01-31'), lastModified, attributes: { customFields } }]
  const deployment = { month: '01', year: '2027', timezone: '+05:30' } as Deployment
  const lost = daysUnemployed({ contractRow: { id: 3 }, attRows, alcRows: [] } as unknown as DeployedContract, deployment)
  expect(lost.flatMap(({ days }) => days.map((date) => date.toISOString()))).toEqual(expected)
})
