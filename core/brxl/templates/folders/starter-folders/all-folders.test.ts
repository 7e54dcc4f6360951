/**
 * Every folder of a new business: its fields, texts, reports and layouts. A failure names folder, key and text. What the layouts
 * print stands as pages in `rendered/`, to be looked at on paper width and on a phone.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { serverFunctions } from 'core/brxl/components/txns/server-functions'
import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { printContext, sampleRecords } from 'core/brxl/testing/sample-records'
import { createDoctypes, type DataSourceDef, type FieldDef, type TxnDef } from 'core/lib/vyx-doctypes'
import { createExpressionService } from 'core/utils/vyx-expression'
import { printedRecord } from 'core/utils/vyx-print'
import type { ListReportConfig } from 'core/utils/vyx-reports-core'
import { checkTemplate, expandFieldTemplate, renderMarkup, vyxTemplate } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'
import { literalText, parse, processNodes } from 'expressions/parse'
import { describe, expect, it } from 'vitest'
import { starterFolders } from '.'
import type { StarterFolder } from './starter-folder'

/**
 * Built once when the file loads and shared by the tests below, so a test must not alter what it
 * gets from here.
 */
const library = createDoctypes()
const args = newBusinessArgs()
const query = library.queryDoctype(args)
const expressions = createExpressionService(library)
const sample = sampleRecords(library, args)

/** A text and where it stands: `txn.approve.conditions`. */
type Text = [key: string, text: unknown]

/**
 * `selTxn` names the use for which the fields are composed. A folder without fields gives an empty
 * list, which the checks then report as missing fields instead of crashing.
 */
const fieldsOf = (doctypeId: string, selTxn: string) => query<FieldDef[]>(doctypeId, [{ fields: 1 }], [{ selTxn }]) ?? []
const settings = (type: string) => library.getBsettings(args)<Record<string, unknown>>('resources', type)

/** What `attempt` throws or answers for each text, with its place. */
function problems(texts: Text[], attempt: (text: string, key: string) => unknown): string[] {
  return texts.flatMap(([key, text]) => {
    // Most keys are optional, so whatever is not a text, or is blank, is passed over rather than
    // reported.
    if (typeof text !== 'string' || text.trim() === '') return []
    try {
      // Any truthy answer counts as a problem. An attempt that only has to run without throwing
      // must therefore discard its result, as `void transpile(...)` does below.
      const problem = attempt(text, key)
      return problem ? [`${key}: ${problem}\n  ${text}`] : []
    } catch (failure) {
      return [`${key}: ${(failure as Error).message}\n  ${text}`]
    }
  })
}

const texts = (place: string, record: object, keys: string[]): Text[] =>
  keys.map((key) => [`${place}.${key}`, (record as Record<string, unknown>)[key]])

/**
 * The field settings that are read as brixel. A setting that is not listed here is left out of the
 * reading test.
 */
const fieldKeys = ['expr', 'dataExpr', 'readonlyExpr', 'visibleExpr', 'validExpr', 'overrideExpr', 'inputs', 'filters', 'conditions']

function fieldTexts(place: string, fields: (FieldDef | null)[]): Text[] {
  return fields.flatMap((field) => {
    const own = `${place}.${field?.id}`
    // Descends into the fields of a table, adding each level to the place: a field `rate` inside
    // `items` is reported as `customField.items.rate.expr`. A null field yields only undefined
    // texts, which `problems` drops.
    return [...texts(own, field ?? {}, fieldKeys), ...fieldTexts(own, field?.recordDef ?? [])]
  })
}

function txnTexts(txns: TxnDef[]): Text[] {
  return txns.flatMap((txn) => texts(`txn.${txn.id}`, txn, ['permissions', 'conditions', 'actions', 'sharedPermissions', 'visibleExpr']))
}

/** The text by which a running number is checked stands inside another text. */
function numberingChecks([key, text]: Text): Text[] {
  const found: Text[] = []
  if (typeof text !== 'string' || !text.includes('seq.nextval')) return found
  // Walks the parsed text to find calls of `seq.nextval` at any depth. The check is the second
  // argument, itself brixel inside a quoted literal, so parsing the outer text does not look into
  // it.
  processNodes(parse(text), (node) => {
    if (node.type !== 'Function' || node.value !== 'seq.nextval') return
    const check = node.right.value[1]
    // Only a constant can be read ahead of time; a check put together by an expression is skipped.
    if (check && !Array.isArray(check) && check.type === 'Operand') found.push([`${key} (check)`, literalText(check.value ?? '')])
  })
  return found
}

function brixelTexts({ config, records }: StarterFolder): Text[] {
  const { customField = {}, txn = {}, constraints } = config
  const own: Text[] = [
    ...fieldTexts('customField', Object.values(customField)),
    ...txnTexts(Object.values(txn)),
    ['constraints', constraints],
  ]
  // Policies are texts too, unless they are documents.
  const policies = records.map(({ name, attributes }): Text => [`records.${name}`, attributes.customFields.definition])
  // A definition beginning with '[' is a document and not brixel, so it is dropped. Numbering
  // checks are searched for in the folder's own texts, not in its policies.
  return [...own, ...own.flatMap(numberingChecks), ...policies.filter(([, text]) => !String(text).startsWith('['))]
}

/** What selects the rows of a report or a saved view, with the folder whose rows they are. */
function conditions({ doctypeId, filters, listReportsConfig }: StarterFolder): { source: string; text: Text }[] {
  const views = filters.map(({ id, value }) => ({ source: doctypeId, text: [`filters.${id}`, value.brixel] as Text }))
  const reports = listReportsConfig.flatMap(({ id, value }) => {
    // A report may select rows of another folder. Its condition has to be parsed against that
    // folder's fields, so the source travels with the text, and the folder itself is only the
    // fallback.
    const { dataSource = doctypeId, filters: text, config = [] } = value as ListReportConfig
    const parts = config.map((part) => ({ source: part.dataSource, text: [`reports.${id}.${part.title}`, part.filters] as Text }))
    const sections = taxSections(value).map(({ section, texts: own }) => ({
      source: doctypeId,
      text: [`reports.${id}.${section}`, own[`${section}Brixel`]] as Text,
    }))
    return [{ source: dataSource, text: [`reports.${id}`, text] as Text }, ...parts, ...sections]
  })
  return [...views, ...reports]
}

/** A tax return holds a condition and a template for each of its sections. */
function taxSections(report: object): { section: string; texts: Record<string, unknown> }[] {
  const { exprBag = {} } = report as { exprBag?: Record<string, Record<string, unknown>> }
  return Object.entries(exprBag).map(([section, own]) => ({ section, texts: own }))
}

function writePage(name: string, body: string) {
  // `recursive` also keeps this from failing when the directory already exists, since many tests
  // write into it.
  mkdirSync('rendered', { recursive: true })
  const viewport = '<meta name="viewport" content="width=device-width, initial-scale=1">'
  writeFileSync(`rendered/${name}.html`, `<!doctype html><meta charset="utf-8">${viewport}<title>${name}</title>\n${body}\n`)
}

// The folders are built while the tests are being collected, so an error in building one stops the
// whole file and not just the tests of that folder.
describe.each(starterFolders().map((folder) => [folder.doctypeId, folder] as const))('%s', (doctypeId, folder) => {
  const { customField = {}, txn = {}, printPreviewTemplate, rowTemplate } = folder.config

  it('composes its fields', () => {
    for (const selTxn of ['create', 'edit', 'view', 'filter', 'brixel']) {
      const composed = fieldsOf(doctypeId, selTxn)
      // The transaction and the id are compared along with the label so that a failure tells which
      // field of which composition lacks one.
      for (const { id, label } of composed) expect([selTxn, id, typeof label]).toEqual([selTxn, expect.any(String), 'string'])
    }
    // Finds fields that the folder defines but that do not appear when a record is edited.
    const missing = Object.keys(customField).filter((id) => !fieldsOf(doctypeId, 'edit').some((field) => field.id === id))
    expect(missing).toEqual([])
  })

  it('has every option list that it names', () => {
    // Looks at the fields and one level of table columns. A `datasource` that is not a text names
    // no list and is skipped.
    const named = Object.values(customField).flatMap((field) => [field, ...(field?.recordDef ?? [])])
    const sources = named.map((field) => field?.datasource).filter((source) => typeof source === 'string')
    expect(sources.filter((source) => !Object.hasOwn(settings('datasource'), source))).toEqual([])
  })

  it('can read its texts', () => {
    const transpile = expressions.transpile({ doctypeId, fields: fieldsOf(doctypeId, 'brixel') }, args)
    expect(problems(brixelTexts(folder), (expr) => void transpile({ expr }))).toEqual([])
  })

  it('selects the rows of its reports and views by one condition', () => {
    const faults = conditions(folder).flatMap(({ source, text }) =>
      problems([text], (condition) => {
        // The text must come out as exactly one boolean statement. Two statements, or one that
        // yields a number or a text, could not select rows.
        const statements = library.parseExprToSql(args)(condition, { doctypeId: source })
        return statements.length === 1 && statements[0].type === 'boolean' ? null : 'is no single condition'
      }),
    )
    expect(faults).toEqual([])
  })

  it('names only functions that the server has', () => {
    // Handlers are given by name, so a misspelt one passes the compiler. Absent handlers are
    // skipped.
    const named = Object.values(txn).flatMap((each) => [each.txnServerHandler, each.txnWorkerHandler, each.txnPostHandler])
    expect(named.filter((name) => name && !(serverFunctions as readonly string[]).includes(name))).toEqual([])
  })

  it('prints a full record, and one that is empty', () => {
    if (!printPreviewTemplate) return
    const fields = query<FieldDef[]>(doctypeId, [{ customFields: 1 }]) ?? []
    const print = (row: object) =>
      vyxTemplate.processTemplate(printPreviewTemplate, vyxUtility.clone({ row, ...printContext }), { html: true })
    const page = print(printedRecord(fields, sample(doctypeId)))
    // These words are what a missing value, a whole object or a division by zero leaves behind in
    // the printed page.
    expect(page).not.toMatch(/\[object Object\]|undefined|NaN|Infinity/)
    writePage(`${doctypeId}-print`, page)
    // An invoice needs a customer.
    if (doctypeId !== 'invoices') print({ id: 7 })
  })

  it('shows its rows in the list', () => {
    const shown = (markup: string, row: object) =>
      renderMarkup(
        markup,
        { row, props: {}, webServerBaseUrl: '', isArray: Array.isArray, isObject: vyxUtility.isObject },
        { timezone: '+05:30' },
      ).html
    // Stands in for the row when the folder has no template of its own; `||` makes an empty
    // `rowTemplate` fall back to it too.
    const previews = fieldsOf(doctypeId, 'view').map((field) => expandFieldTemplate(field.previewTemplate, field))
    const views = folder.filters.map(({ value }) => value.previewTemplate as string | undefined)
    const cards = [rowTemplate || previews.join('\n'), ...views].filter((markup) => markup !== undefined)
    for (const markup of cards) {
      expect(checkTemplate('row', markup)).toBeNull()
      expect(shown(markup, sample(doctypeId))).not.toMatch(/\[object Object\]/)
      // A row with nothing but an id must render without throwing; what it shows is not checked.
      shown(markup, { id: 7 })
    }
    writePage(`${doctypeId}-rows`, cards.map((markup) => shown(markup, sample(doctypeId))).join('<hr>'))
  })

  it('can draw its reports', () => {
    const templates = folder.listReportsConfig.flatMap(({ id, value }) => {
      const { displayProperties = {}, config } = value as ListReportConfig
      return texts(`reports.${id}`, displayProperties, ['header', 'footer', 'bodyTemplate']).map((text) => ({ text, value, config }))
    })
    const faults = templates.flatMap(({ text, value, config }) =>
      problems([text], (template) => {
        // Gives the template one empty row list for each part of the report, so this tests drawing
        // with no rows at all.
        const data = { rows: config?.map(() => []) ?? [], config: value, ctrlParams: { offset: 0 }, env: printContext.env, vyxUtility }
        vyxTemplate.processLodashTemplate(template, data, { html: true })
      }),
    )
    const sections = folder.listReportsConfig.flatMap(({ id, value }) =>
      taxSections(value).map(({ section, texts: own }): Text => [`reports.${id}.${section}`, own[`${section}Lodash`]]),
    )
    // Sections of a tax return are only checked as templates and not run with data. A correct one
    // gives no message, which `problems` takes as no fault.
    expect([...faults, ...problems(sections, (template) => checkTemplate('report', template)?.message)]).toEqual([])
  })
})

it('finds the records of its option lists by one condition', () => {
  // The id stands both on the record and in its employee field, so that `{id}` and
  // `{employeeId[0].id}` can both be filled.
  const record = { id: 5, attributes: { customFields: { employeeId: [{ id: 5 }] } } }
  const fields = [{ id: 'employeeId', path: 'attributes.customFields.employeeId' }]
  const fill = expressions.fillFilter({ row: record, doctypeId: 'payslips', fields }, args)
  const folders = new Set(starterFolders().map(({ doctypeId }) => doctypeId))
  const sources = Object.values(settings('datasource') as Record<string, DataSourceDef>)
  const faults = sources
    .filter(({ doctypeId }) => folders.has(doctypeId ?? ''))
    .flatMap(({ id, doctypeId, filters }) =>
      problems([[`datasource.${id}`, filters]], (filter) => {
        // Filling comes first, because the parts in braces have to become values before the filter
        // can be parsed as a condition.
        const statements = library.parseExprToSql(args)(fill(filter), { doctypeId: doctypeId! })
        return statements.length === 1 && statements[0].type === 'boolean' ? null : 'is no single condition'
      }),
    )
  expect(faults).toEqual([])
})
