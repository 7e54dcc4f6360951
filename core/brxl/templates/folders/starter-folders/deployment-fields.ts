/** What allocations and attendance share: under which contract somebody works, for whom, and as what. */
import { inFiltersAndReports, picker } from './starter-folder'

export const contract = () =>
  picker('contractId', 'Contract Id', 'contractId', {
    ...inFiltersAndReports,
    textFields: { id: true },
    valueField: 'id',
    primaryFilterId: 'id',
  })

/** Always the customer of the contract, so no form shows it. */
export const customerOfContract = () =>
  picker('customerId', 'Customer Id', 'customerId', {
    ...inFiltersAndReports,
    readonlyExpr: 'true',
    visibleExpr: 'false',
    textFields: { name: true },
    valueField: 'id',
    primaryFilterId: 'name',
  })

export const designation = () =>
  picker('designation', 'Designation', 'productName', { ...inFiltersAndReports, notnull: true, textFields: { name: true } })
