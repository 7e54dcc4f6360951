/** A guard has one attendance record a day at a place. Whoever enters a second one changes the first: pay counts one of them. */
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { startOfDay } from 'server/records/dates'
import { type RecordRow, recordColumns } from 'server/records/tables'
import { withValueAt } from 'server/settings/tree'
import type { Repetition, TxnRun } from 'server/txns/txn-run'

/** Sums of a whole month tell nothing about a day. */
const ofMonth = 'monthlyAttendance'

export const oneRecordADay: Repetition = {
  keyOf({ values }, row) {
    const { employeeId, attendanceExceptionType } = valuesOf(row)
    if (!idOf(employeeId) || attendanceExceptionType === ofMonth) return undefined
    return JSON.stringify([placeKey(valuesOf(row)), startOfDay(row.txnDate ?? new Date(), values.timezone)])
  },

  async find(db, { id, ownerBusinessId, values }, rows) {
    const employees = [...new Set(rows.map((row) => idOf(valuesOf(row).employeeId)))]
    const days = rows.map(({ txnDate }) => Date.parse(startOfDay(txnDate ?? new Date(), values.timezone)!))
    const [first, last] = days.reduce(([min, max], day) => [Math.min(min, day), Math.max(max, day)], [days[0], days[0]])
    // Two who enter days of the same guard at the same moment wait for each other here.
    await db.rows(
      `select id from applications.docs where owner_business_id = $1 and type = 'employees' and id = any($2::bigint[]) order by id for update`,
      [ownerBusinessId, employees],
    )
    return db.rows<RecordRow>(
      `select ${recordColumns} from applications.docs
       where owner_business_id = $1 and type = $2 and deleted_at is null and txn_date >= $3 and txn_date < $4
         and attributes #>> '{customFields,employeeId,0}' = any($5::text[])
       order by id`,
      [ownerBusinessId, id, new Date(first).toISOString(), new Date(last + oneDayInMS).toISOString(), employees.map(String)],
    )
  },
}

/** Where somebody works, as records of attendance and allocation name it. */
export function placeKey({ employeeId, contractId, designation, locationCode }: Record<string, unknown> = {}): string {
  return JSON.stringify([idOf(employeeId), idOf(contractId), idOf(designation), locationCode])
}

/** The form does not ask what kind of record it is. */
export async function asDailyRecord({ input }: TxnRun): Promise<Record<string, unknown>> {
  return valuesOf(input).attendanceExceptionType
    ? input
    : withValueAt(input, ['attributes', 'customFields', 'attendanceExceptionType'], 'dailyAttendance')
}
