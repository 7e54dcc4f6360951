import { vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { vyxUtility } from 'core/utils/vyx-utility'
import { payMonth, readDeployment } from 'server/payroll'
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
  const deployment = await readDeployment(firmOf(txn), { month, year, contractIds: [Number(found.row.id)] })
  const summary = vyxPayrollEngine.getContractAttendanceSummary({ ...deployment, ...deployment.contracts[0], contractRow })
  const attendanceSummary = { month, year, ...summary }
  return [{ ...contractRow, attributes: { ...contractRow.attributes!, attendanceSummary } }]
}
