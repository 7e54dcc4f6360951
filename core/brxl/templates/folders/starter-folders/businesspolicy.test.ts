import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { createDoctypes } from 'core/lib/vyx-doctypes'
import { createExpressionService } from 'core/utils/vyx-expression'
import { expect, it } from 'vitest'
import { districtsEsiInfo } from '../districts-esi-info'
import { businesspolicy } from './businesspolicy'
import { district } from './district'

const { run } = createExpressionService(createDoctypes())
const policies = Object.fromEntries(
  businesspolicy().records.map(({ name, attributes }) => [name, String(attributes.customFields.definition)]),
)
const districtInfo = JSON.parse(policies.esiPolicy)

it('districts and the policy on them share their codes', () => {
  const codes = district().records.map(({ name, attributes }) => [name, attributes.customFields.districtCode])
  expect(codes).toEqual(districtsEsiInfo.map((row, at) => [row.district, at]))
  expect(districtInfo).toHaveLength(719)
  expect(districtInfo[0]).toEqual({
    districtId: [0],
    state: 'Andaman Nicobar',
    esiStatus: 'Non Implemented Districts',
    esiRegDate: '',
  })
})

const registered = (date: string) =>
  districtsEsiInfo.findIndex((row) => row.esiRegDate.startsWith(date) && row.esiStatus.startsWith('Fully'))

it.each([
  ['in its first two years', registered('2016-10'), '2017-12-01T00:00:00.000Z', 1, 3],
  ['later', registered('2016-10'), '2019-01-01T00:00:00.000Z', 1.75, 4.75],
  ['without a known beginning', 3, '2017-12-01T00:00:00.000Z', 1.75, 4.75],
])('state insurance in a district %s', (_name, districtId, payslipDate, employee, employer) => {
  const percentage = (name: string) => run({ row: { districtInfo, districtId, payslipDate } }, newBusinessArgs())({ expr: policies[name] })
  expect(percentage('esiEmployeePercentage')).toBe(employee)
  expect(percentage('esiEmployerPercentage')).toBe(employer)
})
