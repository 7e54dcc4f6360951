import { perApp } from 'app/per-app'
import { idOf } from 'core/utils/vyx-utility/record-values'

/** A picked record, or its id. */
type Picked = { id: number } | number

export interface RouteSettings {
  start?: string
  end?: string
  employeeIds?: Picked[]
  /** From a link: contacts, or employees by their numbers. */
  addressbookIds?: Picked[]
}

export interface DistanceSettings {
  date?: string
  teamIds?: Picked[]
}

/** What was last chosen for the two reports, until the app is loaded again. Filter pages work on copies. */
export const useReportSettings = perApp(() => ({ routes: {} as RouteSettings, distances: {} as DistanceSettings }))

/** Members of the team, also those whom nobody has invited. */
export const membersField = (id: string, label: string) => ({
  ...{ id, label, type: 'docpicker', doctypeId: 'employees', valueField: 'id', primaryFilterId: 'employeeName' },
  ...{ allowMultipleSelection: true, allowSelectAll: true, textFields: { employeeName: true } },
  source: { service: 'vyxTrackingService' },
})

export const idsOf = (picked: Picked[] = []) => picked.map((each) => idOf(each)!)
