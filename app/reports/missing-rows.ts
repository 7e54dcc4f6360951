/** What a report of a month has asked for in vain: "No approved payslips for January 2027." */
import type { BusinessDoctypes } from 'app/data/business-doctypes'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { type ListReportConfig, periodName, type ReportPeriod } from 'core/utils/vyx-reports-core'
import { literalText, parse, processNodes } from 'expressions/parse'

interface Part {
  dataSource?: string
  filters?: string | null
}

export function missingRows(
  config: ListReportConfig,
  period: ReportPeriod,
  { doctypes, labelOf }: { doctypes: BusinessDoctypes; labelOf(folderId: string): string },
): string {
  const parts: Part[] = config.config ?? [config]
  const asked = parts.map(({ dataSource = '', filters }) => {
    const { states, date } = askedIn(filters?.trim() || 'true')
    const field = date && doctypes.ask<FieldDef[]>(dataSource, 'fields', { selTxn: 'filter' })?.find(({ id }) => id === date)
    const records = [...states, withoutCapitals(labelOf(dataSource))].join(' ')
    return { name: field ? `${records} with "${field.label}"` : records, isDated: Boolean(field) }
  })
  const names = [...new Set(asked.map(({ name }) => name))].join(' or ')
  return `No ${names} ${asked.every(({ isDated }) => isDated) ? 'in' : 'for'} ${periodName(period)}.`
}

/** "No GPS attendance for 2 January 2027." */
export const missingOnDay = (source: string, day: string) => `No ${withoutCapitals(source)} for ${day}.`

/** Words such as "approved" of a status or type, and the date whose month counts. */
function askedIn(filter: string): { states: string[]; date?: string } {
  const states: string[] = []
  let date: string | undefined
  processNodes(parse(filter), (node) => {
    if (node.type === 'Operator' && node.value === '==' && /(status|type)$/i.test(node.left.value as string)) {
      const word = literalText(String(node.right.value ?? ''))
      if (/^[a-z]+$/.test(word)) states.push(word)
    }
    if (node.type === 'Function' && node.value === 'getMonth') {
      const [field] = node.right.value
      if (field && !Array.isArray(field) && field.type === 'Identifier') date = field.value
    }
  })
  return { states, date }
}

/** "Attendance Sheets" within a sentence. Abbreviations stay. */
const withoutCapitals = (label: string) => label.replace(/\b\p{Lu}(?=\p{Ll})/gu, (letter) => letter.toLowerCase())
