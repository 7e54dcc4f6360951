const writtenByServer = new Set<string>()

/** The mark of what the server alone writes: clients read it, and what they post in its place does not count. */
const byServer = (path: string) => {
  writtenByServer.add(path)
  return path
}

export const isWrittenByServer = (path: string) => writtenByServer.has(path)

const ofLines = (list: string, ...keys: string[]) => keys.map((key) => `attributes.customFields.${list}[].${key}`)

/** What belongs to no contract. Each line holds its share, so that all lines together are the payslip. */
const ofWholePayslip = ['otherIncome', 'advance', 'otherDeductions', 'incomeTax']

/**
 * Values that records carry beside their fields. The server lets them through, keeps them when a record is edited in part, and
 * answers them. "[]" stands for each line of a list, "*" for every key.
 */
export const undeclaredValues: Record<string, string[]> = {
  contracts: ['attributes.schedulingConstraints', ...ofLines('contractItems', 'shiftPeriod', 'workingHrs')],
  allocation: ofLines('allocationPeriod', 'shiftTime'),
  attendance: ['attributes.customFields.attendanceExceptionType'],
  attendancesheets: [byServer('attributes.customFields.attendanceData')],
  payslips: ofLines('contractSalaryItems', 'workingDays', 'wagesOn', 'salarystructure', ...ofWholePayslip),
  invoices: ['attributes.customFields.state', ...ofLines('invContractItems', '*')],
  quotations: ofLines(
    'quotationItemsWithSSG',
    ...['salarystructure', 'esiSalary', 'esiRate', 'esiCharges', 'epfCharges', 'edliCharges', 'pfAdminCharges'],
  ),
  purchase: ofLines('items', 'gst', 'totalTaxes'),
  AV: [byServer('attributes.customFields.timestamp')],
  district: ['attributes.customFields.districtCode'],
  partners: [byServer('attributes.ordersSummary.outstandingAmount')],
}
