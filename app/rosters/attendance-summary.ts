/** What a contract promises for a month, and what its guards deliver. */
import type { Folder } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import type { RecordOf } from 'core/brxl/records'
import type { ContractItemSummary } from 'core/utils/vyx-payroll-engine'
import { vyxUtility } from 'core/utils/vyx-utility'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { runsOf } from 'core/utils/vyx-utility/runs-of'

interface Line extends ContractItemSummary {
  /** Who works in the shift of the line. */
  people: number
  /** How many it lacks on each day of the month. */
  missing: number[]
}

interface Summary {
  month: number
  year: number
  contractItemWiseSummary: Line[]
}

export async function showAttendanceSummary([row]: Row[], { services }: Folder) {
  const summary = (row?.attributes as { attendanceSummary?: Summary } | undefined)?.attendanceSummary
  if (!summary) return
  const title = `Attendance Summary, ${vyxUtility.getMonthName(summary.month)} ${summary.year}`
  await services.dialogs.showResponse({ title, text: attendanceSummaryText(row as RecordOf<'contracts'>, summary) })
}

function attendanceSummaryText(contract: RecordOf<'contracts'>, { month, contractItemWiseSummary }: Summary): string {
  const lines = contractItemWiseSummary.flatMap((item) => [
    `${placeOfLine(contract, item)}: ${item.promisedQty} promised, ${item.people} allocated`,
    `  promised ${item.promisedDays} days, ${item.promisedHrs} hours`,
    `  delivered ${item.allocatedDays} days, ${item.allocatedHrs} hours`,
  ])
  const gaps = contractItemWiseSummary.flatMap((item) => {
    const runs = runsOf(item.missing.map((count) => count || undefined)).map(({ value: count, first, last }) => {
      const days = first === last ? first + 1 : `${first + 1} to ${last + 1}`
      return `  ${days} ${vyxUtility.getMonthName(month)}: ${count}`
    })
    return runs.length > 0 ? [`People are missing at ${placeOfLine(contract, item)}`, ...runs] : []
  })
  return [...lines, '', ...(gaps.length > 0 ? gaps : ['Nobody is missing on any day.'])].join('\n')
}

/** The line itself carries the id of its designation alone. */
function placeOfLine(contract: RecordOf<'contracts'>, { designation, locationCode, shiftCode }: ContractItemSummary): string {
  const picked = (valuesOf(contract).contractItems ?? []).map((item) => firstPicked(item.designation))
  const name = picked.find((row) => Number(row?.id) === designation)?.name ?? designation
  return [idOf(locationCode), name, idOf(shiftCode)].filter(Boolean).join(', ')
}
