/**
 * Values that records carry beside their fields. The server lets them through, keeps them when a record is edited in part, and
 * answers them. "[]" stands for each line of a list, "*" for every key.
 */
const ofLines = (list: string, ...keys: string[]) => keys.map((key) => `attributes.customFields.${list}[].${key}`)

export const undeclaredValues: Record<string, string[]> = {
  contracts: ['attributes.schedulingConstraints', ...ofLines('contractItems', 'shiftPeriod', 'workingHrs')],
  attendance: ['attributes.customFields.attendanceExceptionType'],
  attendancesheets: ['attributes.customFields.attendanceData'],
  payslips: ofLines('contractSalaryItems', 'workingDays', 'wagesOn', 'salarystructure'),
  invoices: ['attributes.customFields.state', ...ofLines('invContractItems', '*')],
  quotations: ofLines('quotationItemsWithSSG', 'salarystructure', 'esiSalary', 'esiCharges', 'epfCharges', 'edliCharges', 'pfAdminCharges'),
  purchase: ofLines('items', 'gst', 'totalTaxes'),
  AV: ['attributes.customFields.timestamp'],
  district: ['attributes.customFields.districtCode'],
  partners: ['attributes.ordersSummary.outstandingAmount'],
}
