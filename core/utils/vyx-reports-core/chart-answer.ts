/** What the server answers to a chart. */
export interface ChartAnswer<Shown = ChartRow[]> {
  result: { vyx_get_employees_report: Shown }[]
  series: { id: number | string; name: string }[]
  /** How many series there are. More than one can tell apart are not shown. */
  of: number
}

/** A period. The values stand by the ids of their series. */
export type ChartRow = Record<string, { value: number } | string>
