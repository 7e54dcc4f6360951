/** A regular employee works for no customer: contract, customer and allocation of one month are made up for him. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { idOf } from 'core/utils/vyx-utility/record-values'
import type { AttendanceSheetParams, StoredRow } from './records'
import { fieldsOf, isSet, ownChoice } from './stored-values'

const site = 'DEFAULT'
const shiftTimes = { inTime: '0480', outTime: '0900' }

/** A request of its own that gives the employee's sheet, or null without an employee. */
export function asContractOfEmployee(params: AttendanceSheetParams): AttendanceSheetParams | null {
  const [employeeRow] = [params.employeeRow ?? []].flat()
  if (!employeeRow) return null

  const employee = fieldsOf<'employees'>(employeeRow)
  const designationId = idOf(employee.designation) ?? site
  const designation = [{ id: designationId, name: designationId }]
  const period = {
    min: vyxUtility.getFirstDateOfMonth(params.month, params.year, params.timezone).toISOString(),
    max: vyxUtility.getLastDateOfMonth(params.month, params.year, params.timezone).toISOString(),
  }
  const customerRow = rowWith({
    shiftItems: [{ id: site, name: site, locationCode: site, shiftCode: site, ...shiftTimes }],
    locationItems: [{ locationCode: site, shiftCode: site, name: site }],
  })
  const attendancePolicies = [ownChoice(employee, 'attendancePolicy'), fieldsOf<'partners'>(params.businessRow).attendancePolicy]
  return {
    ...params,
    customerRow,
    contractRow: rowWith({
      attendancePolicy: attendancePolicies.find(isSet),
      customerId: [customerRow],
      contractPeriod: period,
      contractItems: [{ locationCode: site, designation: designation[0], shiftCode: site, qty: 1 }],
    }),
    alcRows: [
      rowWith({
        allocationPeriod: [{ ...period, shiftType: 'regular', shiftCode: site }],
        locationCode: site,
        designation,
        employeeId: [employeeRow],
      }),
    ],
    attRows: params.attRows?.map((row) => ({
      ...row,
      attributes: { customFields: { ...row.attributes?.customFields, locationCode: site, designation, shiftCode: site } },
    })),
  }
}

function rowWith(customFields: Record<string, unknown>): StoredRow {
  return { attributes: { customFields } }
}
