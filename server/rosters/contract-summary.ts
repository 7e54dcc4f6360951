import {
  type AttendanceSheet,
  type ContractAttendanceSummary,
  type ContractItemSummary,
  vyxPayrollEngine,
} from 'core/utils/vyx-payroll-engine'
import { vyxUtility } from 'core/utils/vyx-utility'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { dutiesUnder, payMonth, readDeployment } from 'server/payroll'
import { createAnswers } from 'server/records/answers'
import { visibleRows } from 'server/records/list'
import { rightOn } from 'server/records/rights'
import type { StoredRecord } from 'server/records/stored-record'
import { Refusal } from 'server/refusal'
import { firmOf } from 'server/txns/firm'
import type { TxnRun } from 'server/txns/txn-run'

/** The contract with what it promises for a month and what its guards deliver. Without a month the present one counts. */
export async function contractSummary(txn: TxnRun): Promise<StoredRecord[]> {
  const { system, db, session, folder, plan, ids, input, store } = txn
  const [found] = ids.length === 1 ? await visibleRows({ ...system, db }, session, folder, ids) : []
  if (!found) throw new Refusal(422, ids.length > 1 ? 'Please choose one contract.' : 'This record does not exist.')
  await store.records.follow(folder, [found.row])
  const record = store.records.whole(folder, found.row)
  if (!rightOn(system.doctypes, folder.args, folder.id, plan.txnId)(record)) {
    throw new Refusal(403, `You may not run "${plan.label}" on this record.`)
  }
  // Of the contract's lines the caller sees no more here than in the record.
  const contractRow = createAnswers(system.doctypes, folder, store.records)(record, found.mayView)
  const today = vyxUtility.translateDateToBusinessTimezone(new Date(), folder.values.timezone)
  const { month, year } = payMonth(input.month ?? today.getMonth() + 1, input.year ?? today.getFullYear())
  const firm = firmOf(txn)
  const contractId = Number(found.row.id)
  const deployment = await readDeployment(firm, { month, year, contractIds: [contractId] })
  const request = { ...deployment, ...deployment.contracts[0] }
  const guards = new Set(request.alcRows.flatMap((row) => idOf(valuesOf(row).employeeId) ?? []))
  const { duties } = await dutiesUnder(firm, { month, year }, contractId, [...guards])
  // Of whoever works elsewhere as well, these count the days that are paid and billed.
  const attSheets = duties.map(({ sheet }) => sheet)
  const summary = vyxPayrollEngine.getContractAttendanceSummary({ ...request, contractRow, attSheets })
  const attendanceSummary = { month, year, ...withPeople(summary, attSheets) }
  return [{ ...contractRow, attributes: { ...contractRow.attributes!, attendanceSummary } }]
}

/** The people who work in the shift of each line, and how many it lacks day by day. Who rests or is away leaves his post empty. */
function withPeople({ contractItemWiseSummary, dailySummary }: ContractAttendanceSummary, sheets: AttendanceSheet[]) {
  const days = Object.values(dailySummary)
  const placeOf = (item: ContractItemSummary) => JSON.stringify([idOf(item.locationCode), item.designation, idOf(item.shiftCode)])
  const items = contractItemWiseSummary.map((item, at) => {
    const { designation, promisedQty } = item
    const [site, shift] = [idOf(item.locationCode), idOf(item.shiftCode)]
    // Of two lines for the same place the first one is filled first.
    const earlier = contractItemWiseSummary.slice(0, at).filter((each) => placeOf(each) === placeOf(item))
    const wanted = earlier.reduce((sum, each) => sum + each.promisedQty, promisedQty)
    const own = sheets.filter((sheet) => sheet.locationCode === site && Number(sheet.designation) === designation)
    const isThere = (sheet: AttendanceSheet, day: string) => sheet.days[day]?.shiftCode === shift && sheet.days[day].attType === 'P'
    const missing = days.map(({ dtString, isContractDay }) =>
      isContractDay ? Math.min(promisedQty, Math.max(0, wanted - own.filter((sheet) => isThere(sheet, dtString)).length)) : 0,
    )
    return { ...item, people: own.filter((sheet) => days.some(({ dtString }) => isThere(sheet, dtString))).length, missing }
  })
  return { contractItemWiseSummary: items, dailySummary }
}
