/** What a chart shows: the statistical report of a folder. Each folder has one until the app starts anew. */
import type { Folder } from 'app/data/folder-service'
import type { ReportValues } from 'core/brxl/components/reports/report-config'
import { vyxUtility } from 'core/utils/vyx-utility'
import { reactive, toRaw } from 'vue'
import type { RangeCode } from './ranges'

type Row = Record<string, unknown>

export interface ChartSettings {
  reportingModel: 'statistical'
  report: ReportValues
  chart: ChartChoices
  /** The time of a map. */
  map?: { _start?: unknown; _end?: unknown }
  control: { url?: string; doctypeId?: string; targetBusinessId?: number }
}

/** Beside these keys stand the people and customers that were picked, each by the id of its field. */
export interface ChartChoices extends Row {
  range: RangeCode
  /** The series of the last answer, and those of them that are shown. */
  legends?: (number | string)[]
  selectedLegends?: (number | string)[]
  /** The window has dates of its own. */
  customRange?: boolean
  _start?: string
  _end?: string
}

/** Whether a chart is of the folder's own records. Others tell where people went, or count days of attendance. */
export const isOfRecords = (settings: ChartSettings) => routeOf(settings) === recordRoute && !settings.chart.attendanceType

const people = ['employees.id', 'employeeId', 'createdBy']

/** Whether each series is a person. */
export const isOfPeople = ({ report }: ChartSettings) => people.includes(report.enum1 ?? '')

/** Makes it one, which begins with the number of records in the last months. */
export function chartRecords(settings: ChartSettings) {
  if (isOfRecords(settings)) return
  Object.assign(settings, {
    report: { ...settings.report, numerics: { id: true }, aggBy: { id: 'count' }, enum1: null, enum2: null, form: 'graph' },
    chart: { range: '6M' },
    control: { ...settings.control, url: recordRoute },
  })
}

export const settingsOf = (folder: Folder) => reactive(toRaw(folder.getReportConfigValues('statistical'))) as unknown as ChartSettings

/** Takes over a saved report, as a whole or its section `report` alone. */
export function openSaved(settings: ChartSettings, saved: Row) {
  const { report, chart, map, control } = vyxUtility.clone(saved) as Partial<ChartSettings>
  if (report) {
    const { doctypeId, targetBusinessId } = settings.control
    const ownControl = { ...control, doctypeId, targetBusinessId }
    return void Object.assign(settings, { report, chart: { range: '1D', ...chart }, map: { ...map }, control: ownControl })
  }
  const section = vyxUtility.clone(saved) as ReportValues
  settings.control.url = routes[0]
  const { employees: _people, partners: _customers, selectedLegends: _shown, ...choices } = settings.chart
  settings.report = { ...section, title: section.aggBy?.route?.toUpperCase() ?? section.title }
  settings.chart = choices as ChartChoices
}

const recordRoute = '/reports/docs'
const routes = ['/reports/gps', recordRoute, '/reports/addressbook']

/** Settings are stored by people, so the address in them is only a choice among ours. */
export const routeOf = ({ control }: ChartSettings) => routes.find((route) => route === control.url) ?? routes[0]!
