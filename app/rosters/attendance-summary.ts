/** What a contract promises for a month, and what its guards deliver. */
import type { Folder } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import type { RecordOf } from 'core/brxl/records'
import type { ContractAttendanceSummary, ContractItemSummary } from 'core/utils/vyx-payroll-engine'
import { vyxUtility } from 'core/utils/vyx-utility'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'

type Summary = ContractAttendanceSummary & { month: number; year: number }

export async function showAttendanceSummary([row]: Row[], { services }: Folder) {
  const summary = (row?.attributes as { attendanceSummary?: Summary } | undefined)?.attendanceSummary
  if (!summary) return
  const title = `Attendance Summary, ${vyxUtility.getMonthName(summary.month)} ${summary.year}`
  await services.dialogs.showResponse({ title, text: attendanceSummaryText(row as RecordOf<'contracts'>, summary) })
}

function attendanceSummaryText(contract: RecordOf<'contracts'>, { month, contractItemWiseSummary, dailySummary }: Summary): string {
  const lines = contractItemWiseSummary.flatMap((item) => [
    `${placeOfLine(contract, item)}: ${item.promisedQty} promised, ${item.allocatedQty} allocated`,
    `  promised ${item.promisedDays} days, ${item.promisedHrs} hours`,
    `  delivered ${item.allocatedDays} days, ${item.allocatedHrs} hours`,
  ])
  const missing = Object.values(dailySummary).map((day) => Math.max(0, day.promisedQty - day.allocatedQty))
  const runs = runsOf(missing).map(
    ({ count, first, last }) => `  ${first === last ? first : `${first} to ${last}`} ${vyxUtility.getMonthName(month)}: ${count}`,
  )
  return [...lines, '', ...(runs.length > 0 ? ['People are missing on', ...runs] : ['Nobody is missing on any day.'])].join('\n')
}

/** The line itself carries the id of its designation alone. */
function placeOfLine(contract: RecordOf<'contracts'>, { designation, locationCode, shiftCode }: ContractItemSummary): string {
  const picked = (valuesOf(contract).contractItems ?? []).map((item) => firstPicked(item.designation))
  const name = picked.find((row) => Number(row?.id) === designation)?.name ?? designation
  return [idOf(locationCode), name, idOf(shiftCode)].filter(Boolean).join(', ')
}

/** Days in a row on which as many people are missing. */
function runsOf(missing: number[]): { count: number; first: number; last: number }[] {
  const runs: { count: number; first: number; last: number }[] = []
  for (const [at, count] of missing.entries()) {
    const previous = runs.at(-1)
    if (count > 0 && previous?.last === at && previous.count === count) previous.last = at + 1
    else if (count > 0) runs.push({ count, first: at + 1, last: at + 1 })
  }
  return runs
}
