/** Statutory rules by name, which payroll reads and a business can change: lists of districts and states, and brixel texts. */
import { districtsEsiInfo } from '../districts-esi-info'
import { lwfPolicies } from '../lwf-policies'
import { createTxn, editTxn, ordinary, type SeedRecord, starterFolder, text, txn, viewTxn } from './starter-folder'

/** Two years after state insurance has begun in a district, the full percentage is due there. */
const esiPercentage = (full: number, reduced: number) =>
  `diffYear=utils.getDiffYear(bpolicy.getDistrictRegDate(districtInfo,districtId),payslipDate);if(diffYear.year>=2,${full},${reduced})`

/** Each district under the code that its own record has. */
const esiDistricts = () =>
  districtsEsiInfo.map(({ state, esiStatus, esiRegDate }, code) => ({ districtId: [code], state, esiStatus, esiRegDate }))

const policy = (name: string, definition: string): SeedRecord => ({ name, attributes: { customFields: { definition } } })

export const businesspolicy = starterFolder(() => ({
  row: {
    id: 'businesspolicy',
    label: 'Business Policy',
    ...ordinary,
    allowOfflineOperation: false,
  },
  fields: [text('definition', 'Definition', { expr: null })],
  txns: [createTxn(), editTxn(), viewTxn(), txn('save', 'Save')],
  records: [
    policy('esiPolicy', JSON.stringify(esiDistricts())),
    policy('esiEmployeePercentage', esiPercentage(1.75, 1)),
    policy('esiEmployerPercentage', esiPercentage(4.75, 3)),
    policy('lwfPolicy', JSON.stringify(lwfPolicies)),
    policy('Projected Esi Salary Expr (Default)', '(basicSalary + hra + da + conveyance + overtime + uniform + tea + food + otherIncome)'),
  ],
}))
