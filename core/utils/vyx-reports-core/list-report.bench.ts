import { escapeHtml } from 'core/utils/vyx-template'
import { bench, describe } from 'vitest'
import { type ReportColumn, vyxReportsCore } from './index'

describe('the body of a list report', () => {
  const cols = Array.from({ length: 20 }, (_, at): ReportColumn => ({ header: `column ${at}`, show: true, type: 'string' }))
  const rows = Array.from({ length: 100 }, (_, row) => Object.fromEntries(cols.map(({ header }, at) => [header, `value ${row * at}`])))
  const params = { config: { projections: { cols } }, ctrlParams: { offset: 0 }, rows, env: { timezone: '+05:30' } }
  bench('standard body', () => void vyxReportsCore.getReportHtml(params))
  bench('plain joining of its cells', () => {
    void rows.map((row) => cols.map(({ header }) => `<td>${escapeHtml(row[header])}</td>`).join('')).join('</tr><tr>')
  })
})
