/** Charts: what people did, in parts of time. */
import type { ChartAnswer } from 'core/utils/vyx-reports-core'
import { vyxUtility } from 'core/utils/vyx-utility'
import { idOf } from 'core/utils/vyx-utility/record-values'
import { businessOf, type Session, seesTeam } from 'server/accounts/sessions'
import { idIn, recordIn } from 'server/body'
import { toInstant } from 'server/records/dates'
import { openFolder } from 'server/records/folder'
import { mayOnAll } from 'server/records/rights'
import { Refusal, unreadable } from 'server/refusal'
import type { System } from 'server/system'
import type { Firm } from 'server/txns/firm'
import { attendanceSeries, type CountedDays, keepSheetsOf } from './attendance'
import { folderMap, type MapAnswer, travelMap } from './map'
import { type Period, periodsOf } from './periods'
import { openRecords } from './records'
import { chartOf, type Series } from './series'
import { type Tracks, travelMeasures, travelSeries } from './travel'

type Values = Record<string, unknown>

/** Over the records of a folder. Attendance can also count its days, for its records are the exceptions. */
export async function folderChart(
  system: System,
  session: Session,
  body: unknown,
  { asker, queryName }: { asker: AbortSignal; queryName: string },
): Promise<ChartAnswer | MapAnswer> {
  const { report, chart, control } = settingsIn(body)
  const folder = await openFolder(system, session, control.doctypeId, control.targetBusinessId)
  if (folder.args.shared) throw new Refusal(403, `You may not see ${folder.label}.`)
  if (report.form === 'map') return folderMap(system, session, body, { folderIds: [folder.id], asker })
  const periods = periodsIn(chart, session)
  const author = { businessId: businessOf(session), createdBy: session.userId, asker }
  const keepSheets = () => keepSheetsOf(system, author, periods, session.timezone)
  const counted = folder.id === 'attendance' && report.enum1 === 'employeeId' && countedDays[String(chart.attendanceType)]
  if (!counted) {
    const readRecords = openRecords(system, session, folder, { report, chart, periods, queryName })
    if (folder.id === 'attendancesheets') await keepSheets()
    return readRecords()
  }
  if (!mayOnAll(system.doctypes, folder.args, folder.id, 'list')) throw new Refusal(403, `You may not see ${folder.label}.`)
  await keepSheets()
  const series = await system.inFirm(author.businessId, (firm) => attendanceSeries(firm, periods, counted), author)
  return chartOf(periods, series, pickedIn(chart, 'employeeId'))
}

const countedDays: Record<string, CountedDays | undefined> = { P: 'P', absent: 'absent' }

/** Of the ways of people, for whoever may see where they were. */
export async function travelChart(
  system: System,
  session: Session,
  body: unknown,
  { tracks, asker }: { tracks: Tracks; asker: AbortSignal },
): Promise<ChartAnswer | MapAnswer> {
  if (!seesTeam(session)) throw new Refusal(403, 'You may not see where people are.')
  const { report, chart } = settingsIn(body)
  const measure = travelMeasures.find((each) => each === vyxUtility.getObjectValueByKey(report, 'aggBy.route'))
  if (!measure) throw new Refusal(422, 'Invalid report configuration. Hint: aggregate operator missing')
  const [employeeIds, customerIds] = ['employees.id', 'partners'].map((path) => pickedIn(chart, path))
  if (report.form === 'map') return travelMap(system, session, body, { employeeIds, customerIds, asker })
  const periods = periodsIn(chart, session)
  const question = { asker, measure, employeeIds, customerIds }
  const work = (firm: Firm) => travelSeries(tracks, firm, periods, question)
  const series = await system.inFirm(businessOf(session), work, { createdBy: session.userId })
  return chartOf(periods, report.enum1 ? series : [sumOf(series, periods)], employeeIds)
}

const sumOf = (all: Series[], periods: Period[]): Series => ({
  ...{ id: 'route', name: 'GPS Route' },
  values: periods.map((_, part) => all.reduce((sum, { values }) => sum + values[part], 0)),
})

function settingsIn(body: unknown): { report: Values; chart: Values; control: Values } {
  const { report, chart, control } = recordIn(body)
  return { report: recordIn(report), chart: recordIn(chart), control: recordIn(control) }
}

function periodsIn({ range, _start, _end }: Values, { timezone }: Session): Period[] {
  const [from, to] = [_start, _end].map((time) => Date.parse(toInstant(time, timezone) ?? ''))
  return periodsOf(range, { from, to }, timezone)
}

/** Ids, or the records that were picked. */
function pickedIn(chart: Values, path: string): number[] {
  const picked = vyxUtility.getObjectValueByKey(chart, path) ?? []
  if (!Array.isArray(picked)) throw unreadable()
  return picked.flatMap((each) => idIn(idOf(each)) ?? [])
}
