/** The monthly tax return as the server answers it, for the screen and as a file. */
import { gstr1Sections } from 'core/brxl/templates/folders/starter-folders/config/gstr'
import { vyxTemplate } from 'core/utils/vyx-template'
import { getMonthName } from 'core/utils/vyx-utility/calendar'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { idOf } from 'core/utils/vyx-utility/record-values'
import type { ExportSheets } from './export-sheets'

export interface GstReportConfig {
  reportType?: string
  month?: Choice
  year?: Choice
}

type Choice = string | { id: string; label: string }

/** By the ids of the sections. Each has its preview template, too. */
export type GstReport = Record<string, GstSection | undefined>

interface GstSection {
  /** A column's id with its title, or a title alone. */
  header: (Record<string, string> | string)[]
  rows: (string | number)[][]
  [template: string]: unknown
}

export const firstYear = 2017
const months = ['Jan', 'Feb', 'March', 'April', 'May', 'June', 'July', 'Aug', 'Sept', 'Oct', 'Nov', 'Dec']
export const monthOptions = months.map((label, at) => ({ id: String(at + 1).padStart(2, '0'), label }))

/** "Aug 2026" */
export function periodOf({ month, year }: GstReportConfig): string {
  const chosen = monthOptions.find(({ id }) => id === idOf(month))
  return `${chosen?.label ?? ''} ${idOf(year) ?? ''}`
}

/** "No B2B invoices dated December 2026." Some sections are about advances, notes or goods. */
export function emptyText(section: string, { month, year }: GstReportConfig): string {
  const lines = /^(b2|exp)/.test(section) ? 'invoices' : 'entries'
  return `No ${section.toUpperCase()} ${lines} dated ${getMonthName(Number(idOf(month)))} ${idOf(year)}.`
}

/** The page of a section, or why there is none. A section that is broken leaves the others alone. */
export function previewOf(report: GstReport, id: string): { markup: string } | { problem: string } {
  const section = report[id]
  const template = section?.[`${id}Lodash`]
  if (typeof template !== 'string') return { problem: `The return has no section "${id}".` }
  try {
    return { markup: lookOf(section!) + vyxTemplate.processLodashTemplate(template, { gstr1: report }, { html: true }) }
  } catch (failure) {
    return { problem: `The template of "${id}" does not work: ${(failure as Error).message}` }
  }
}

/** For the table of a section, in front of the styles that it brings: titles and names stay in place, figures stand right. */
function lookOf({ header = [], rows = [] }: GstSection): string {
  const cells = (column: number) => `.gstr1-table :is(th, td):nth-child(${column + 1})`
  const name = Math.max(
    0,
    header.findIndex((column) => isPlainObject(column) && 'name' in column),
  )
  const figures = header.flatMap((_column, at) => (typeof rows[0]?.[at] === 'number' ? cells(at) : []))
  return `<style>
    div:has(> b:only-child) { position: sticky; left: 0; width: fit-content; padding: 12px; }
    .gstr1-table { border-spacing: 0; font-variant-numeric: tabular-nums; }
    .gstr1-table :is(th, td) { padding: 8px 12px; border-bottom: 1px solid #dde4e7; background: #fff; text-align: left; white-space: nowrap; }
    .gstr1-table th { position: sticky; z-index: 1; top: 0; background: #f6f8f9; font-size: 0.8125rem; }
    ${cells(name)} { position: sticky; left: 0; }
    .gstr1-table th:nth-child(${name + 1}) { z-index: 2; }
    @media (max-width: 767px) { ${cells(name)} { max-width: 40vw; white-space: normal; } }
    ${figures.join(', ') || '.none'} { text-align: right; }
  </style>`
}

/** One sheet for each section behind an empty one, as the form of the authority has it. */
export function sheetsOf(report: GstReport): ExportSheets {
  const sections = gstr1Sections.map((id) => {
    const { header = [], rows = [] } = report[id] ?? {}
    const titles = header.map((column) => (isPlainObject(column) ? String(Object.values(column)[0]) : column))
    return [id, { columns: ['Summary for ', id], dataRows: [titles, ...rows] }]
  })
  return { 'Help Instruction': {}, ...Object.fromEntries(sections) }
}
