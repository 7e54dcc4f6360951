/** What a report of a month has asked for in vain: "No approved payslips for January 2027." */
import type { BusinessDoctypes } from 'app/data/business-doctypes'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { type ListReportConfig, periodName, type ReportPeriod } from 'core/utils/vyx-reports-core'
import { type ExprNode, literalText, parse } from 'expressions/parse'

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
    const { states, date, isNarrowed } = askedIn(filters?.trim() || 'true')
    const field = date && doctypes.ask<FieldDef[]>(dataSource, 'fields', { selTxn: 'filter' })?.find(({ id }) => id === date)
    const records = [...states, withoutCapitals(labelOf(dataSource))].join(' ')
    return { name: field ? `${records} with "${field.label}"` : records, isDated: Boolean(field), isNarrowed }
  })
  // There may be such records, which other conditions leave out.
  if (asked.some(({ isNarrowed }) => isNarrowed)) return `There is nothing in this report for ${periodName(period)}.`
  const names = [...new Set(asked.map(({ name }) => name))].join(' or ')
  return `No ${names} ${asked.every(({ isDated }) => isDated) ? 'in' : 'for'} ${periodName(period)}.`
}

/** "No GPS attendance for 2 January 2027." */
export const missingOnDay = (source: string, day: string) => `No ${withoutCapitals(source)} for ${day}.`

interface Asked {
  /** Words such as "approved" of a status or type. */
  states: string[]
  /** The date whose month counts. */
  date?: string
  /** By conditions that no sentence names. */
  isNarrowed: boolean
}

function askedIn(filter: string): Asked {
  const asked: Asked = { states: [], isNarrowed: false }
  for (const node of parse(filter).flatMap(conditionsOf)) {
    const [left, right] = node.type === 'Operator' && node.value === '==' ? [node.left, node.right] : []
    const word = /(status|type)(\.id)?$/i.test(String(left?.value)) ? literalText(String(right!.value ?? '')) : ''
    if (/^[a-z]+$/.test(word)) asked.states.push(word)
    else if (left?.type === 'Function' && left.value === 'getMonth') asked.date = String((left.right.value[0] as ExprNode).value)
    else if (!/^(month|year|getYear)\b/.test(String(left?.value)) && node.value !== 'true') asked.isNarrowed = true
  }
  return asked
}

const conditionsOf = (node: ExprNode): ExprNode[] =>
  node.type === 'Operator' && node.value === 'and' ? [node.left, node.right].flatMap(conditionsOf) : [node]

/** "Attendance Sheets" within a sentence. Abbreviations stay. */
const withoutCapitals = (label: string) => label.replace(/\b\p{Lu}(?=\p{Ll})/gu, (letter) => letter.toLowerCase())
