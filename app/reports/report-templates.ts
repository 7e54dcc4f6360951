/** The stored templates of a report as markup. Somebody else may have written them: they are shown by `stored-markup.vue` only. */
import type { ListReportConfig, ReportRow } from 'core/utils/vyx-reports-core'
import { escapeHtml, vyxTemplate } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'

interface TemplateData {
  config: ListReportConfig
  ctrlParams: { offset: number; limit: number }
  rows: ReportRow[]
  env: Record<string, unknown>
}

/** Page header and footer. A template that cannot be rendered says so in its place, and the rows can be read all the same. */
export function renderFrame(data: TemplateData): { pageHeader: string; pageFooter: string } {
  const { header, footer } = data.config.displayProperties ?? {}
  return { pageHeader: render(header, data), pageFooter: render(footer, data) }
}

/** The page of a report that lays itself out. */
export function renderBody(config: ListReportConfig, rows: unknown, env: Record<string, unknown>): string {
  return render(config.displayProperties?.bodyTemplate, { rows, env, vyxUtility, config })
}

function render(template: string | null | undefined, data: object): string {
  if (!template) return ''
  try {
    return vyxTemplate.processLodashTemplate(template, data, { html: true })
  } catch (failure) {
    return `<p role="alert">Invalid configuration: ${escapeHtml((failure as Error).message)}</p>`
  }
}
