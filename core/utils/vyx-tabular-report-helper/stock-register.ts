/** The stock register: its columns, and its rows for a spreadsheet. */
import { formatBusinessDate } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { ReportEnv } from './records'

export interface StockColumn {
  key: string
  label: string
}

export interface StockExportQuery {
  /** "dayWise" or "summary" */
  stockRegisterMode: string
  columns: { header: StockColumn[] }
}

interface StockCell {
  value: unknown
}

const columns = {
  dayWise: [
    { key: 'txnDate', label: 'Date' },
    { key: 'particular', label: 'Particular' },
    { key: 'openingStock', label: 'Opening Stock' },
    { key: 'in', label: 'In' },
    { key: 'out', label: 'Out' },
    { key: 'balance', label: 'Balance' },
  ],
  summary: [
    { key: 'productCode', label: 'P. Code' },
    { key: 'productName', label: 'P. Name' },
    { key: 'openingStock', label: 'Opening Stock' },
    { key: 'in', label: 'In' },
    { key: 'out', label: 'Out' },
    { key: 'balance', label: 'Balance' },
  ],
}

const modeLabels: Record<string, string> = { dayWise: 'Day Wise', summary: 'Summary' }

export function getStockRegisterMetaData(): { dayWise: StockColumn[]; summary: StockColumn[] } {
  return vyxUtility.clone(columns)
}

export function getStockRegisterModeLabel(mode: string): string | undefined {
  return Object.hasOwn(modeLabels, mode) ? modeLabels[mode] : undefined
}

type StockRow = Record<string, any>
type Line = StockCell[]

const line = (...values: unknown[]): Line => values.map((value) => ({ value }))

/** Spreadsheet rows of the register. Without data these are the two title rows. */
export function getCustomExportData(data: StockRow[], query: StockExportQuery, env: ReportEnv): Line[] {
  const { stockRegisterMode: mode, columns } = query
  const title = [line(null, null, ` Stock Register(${getStockRegisterModeLabel(mode) ?? ''}) `, null, null), line(null)]
  const write = Object.hasOwn(writers, mode) ? writers[mode] : undefined
  return write && data.length > 0 ? [...title, ...write(data, columns.header, env.timezone)] : title
}

const writers: Record<string, (data: StockRow[], header: StockColumn[], timezone?: string) => Line[]> = {
  dayWise: (products, header, timezone) =>
    products.flatMap((product) => [
      line('Product Code: ', product.productCode),
      line('Product Name: ', product.productName),
      period(product, timezone),
      line(...header.map(({ label }) => label)),
      ...(product.registerRows ?? []).map((row: StockRow) =>
        line(...header.map(({ key }) => (key === 'txnDate' ? writeDate(row[key], timezone) : row[key]))),
      ),
      line(...header.map(({ key }) => product.totals?.[key])),
      line(null, null, ' * * * * * ', null, null),
      line(null),
    ]),
  summary: (products, header, timezone) => [
    period(products[0], timezone),
    line(...header.map(({ label }) => label)),
    ...products.map((product) => line(...header.map(({ key }) => product[key]))),
  ],
}

function period({ start, end }: StockRow, timezone?: string): Line {
  return line('From: ', writeDate(start, timezone), 'To: ', writeDate(end, timezone))
}

function writeDate(date: unknown, timezone?: string): string {
  return formatBusinessDate(date, 'dd-MM-yyyy', timezone)
}
