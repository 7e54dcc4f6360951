/** The month of a report: its texts ask the clock for it, and whoever files a return chooses another one. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { copyTree, type ExprNode, parse, processNodes, quotedText, toExprString } from 'expressions/parse'
import type { ListReportConfig, ReportPeriod } from './list-report-config'

const clocks: Partial<Record<string, keyof ReportPeriod>> = { getCurrentMonth: 'month', getCurrentYear: 'year' }

/** What has to be chosen for a report. Nothing where no text asks the clock. */
export function periodAsked(config: ListReportConfig): keyof ReportPeriod | undefined {
  const asked = new Set<keyof ReportPeriod>()
  for (const text of textsOf(config)) {
    processNodes(treeOf(text), (node) => {
      const part = clockOf(node)
      if (part) asked.add(part)
    })
  }
  return asked.has('month') ? 'month' : asked.has('year') ? 'year' : undefined
}

/** The text with the chosen month in place of the clock's. */
export function textAt(text: string, period: ReportPeriod): string {
  const tree = copyTree(treeOf(text))
  let isChanged = false
  processNodes(tree, (node) => {
    const part = clockOf(node)
    const chosen = part && period[part]
    if (!chosen) return
    Object.assign(node, { type: 'Operand', value: quotedText(chosen), right: undefined })
    isChanged = true
  })
  return isChanged ? toExprString(tree) : text
}

/** "December 2026", or of a whole year "2026". */
export function periodName({ month, year }: ReportPeriod): string {
  return month ? `${vyxUtility.getMonthName(month)} ${year}` : year
}

/** "ESIC Monthly Statement, December 2026" */
export function reportTitle({ title = '', period }: ListReportConfig): string {
  return period ? `${title}, ${periodName(period)}` : title
}

const clockOf = (node: ExprNode) => (node.type === 'Function' && Object.hasOwn(clocks, node.value) ? clocks[node.value] : undefined)

function textsOf(config: ListReportConfig): string[] {
  return (config.config ?? [config]).flatMap(({ filters, projections }) => [
    filters ?? '',
    ...(projections?.distinctOn ?? []),
    ...(projections?.cols ?? []).flatMap(({ expr = '', groupBy = [] }) => [expr, ...groupBy]),
  ])
}

/** Most texts do not ask the clock. What is wrong with the others is said by who compiles them. */
function treeOf(text: string): ExprNode[] {
  if (!text.includes('getCurrent')) return []
  try {
    return parse(text)
  } catch {
    return []
  }
}
