/** The lines of a folder's table, in the order in which screen and files show them. */
import type { TabularReportHelper } from './index'
import type { ReportFilterValues, ReportRow, TabularColumn, Validity } from './records'

/** One page as the server answers it. */
export interface TableReply {
  data: ReportRow[]
  meta: { cols: TabularColumn[]; groupBy: { path: (string | number)[]; type?: string }; total: unknown[]; subTotal: unknown[] }
}

export interface TableLine {
  kind: 'heading' | 'row' | 'subTotal' | 'total'
  /** The first cell holds the number or the name of the line. A heading has no other. */
  cells: unknown[]
}

type TableLayout = 'list' | 'groupList' | 'subGroupList' | 'summaryList'

export function tableLayout({ groupBy, total }: TableReply['meta'], { displayProperties }: ReportFilterValues): TableLayout {
  const layout = groupBy.path.length ? 'subGroupList' : total.length ? 'groupList' : 'list'
  return layout !== 'list' && displayProperties?.hideRows === true ? 'summaryList' : layout
}

type Cells = Pick<TabularReportHelper, 'getFieldValue' | 'getGroupFieldValue'>

/** `validity` learns which columns have a value that must not be missing. */
export function tableLines(helper: Cells, { data, meta }: TableReply, filterValues: ReportFilterValues, validity?: Validity): TableLine[] {
  const line = (kind: TableLine['kind'], name: unknown, row: ReportRow): TableLine => ({
    kind,
    cells: [name, ...meta.cols.map((column) => helper.getFieldValue(row, column, filterValues, validity))],
  })
  const numbered = (rows: ReportRow[] = []) => rows.map((row, at) => line('row', at + 1, row))
  const isTotal = (at: number) => at === data.length - 1 && meta.total.length > 0

  const layouts: Record<TableLayout, () => TableLine[]> = {
    list: () => numbered(data),
    groupList: () => (data[0] ? [...numbered(data[0].rows), line('total', 'Total:', data[0])] : []),
    subGroupList: () =>
      data.flatMap((entry, at) => {
        if (isTotal(at)) return [...numbered(entry.rows), line('total', 'Total:', entry)]
        const name = helper.getGroupFieldValue(entry, meta.groupBy) ?? ''
        const heading = name === '' ? 'Without a value :' : `For ${name} :`
        return [
          { kind: 'heading', cells: [heading] },
          ...numbered(entry.rows),
          ...(meta.subTotal.length ? [line('subTotal', 'Sub Total:', entry)] : []),
        ]
      }),
    summaryList: () => data.map((entry, at) => (entry.rowType === 'group' ? line('total', 'Total:', entry) : line('row', at + 1, entry))),
  }
  return layouts[tableLayout(meta, filterValues)]()
}

/** The computed columns of a statutory report take their places among the others. */
export function withAdditionalCols(reply: TableReply, additional: TabularColumn[]): TableReply {
  if (!additional.length) return reply
  const cols = [...reply.meta.cols, ...additional].sort((one, other) => (one.order ?? 0) - (other.order ?? 0))
  return { ...reply, meta: { ...reply.meta, cols } }
}
