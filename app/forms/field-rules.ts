import type { BusinessDoctypes } from 'app/data/business-doctypes'
import type { CompiledFields, FieldDef } from 'core/lib/vyx-doctypes'
import { clone, isEqual } from 'core/utils/vyx-utility/objects'
import { getObjectValueByKey, setObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { computedFigures } from './computed-figures'
import { fillDefaults } from './default-values'
import { completeFields, linksFirst } from './field-list'
import { followedPicks } from './followed-picks'
import type { FormFolder, Row } from './record-form'

interface RulesOptions {
  folder: FormFolder
  context: string
  /** The question that gives the fields, with inputs of its own. */
  query: string
  inputs?: Row
  overrideFields?: Row
  /** Kinds of rules that do not hold in this form: ["readonlyExpr"]. */
  leftOut: string[]
  isNew: boolean
}

/** Questions of ordinary folders whose answer does not depend on the record. */
const fixedQueries = ['fields', 'filterFields', 'filterEditorFields', 'userInputFields', 'generateInvoiceFields']

/** Those that answer the folder's own definitions, whose texts are compiled already. Their rules read all of its fields. */
const storedQueries = ['fields', 'generateInvoiceFields']

/** The fields of a form as its folder has them for the record: which there are, and what their texts compute, lock, hide or refuse. */
export function createFieldRules({ folder, context, query, inputs, overrideFields, leftOut, isNew }: RulesOptions) {
  const { doctypeId } = folder.ref
  const { timezone } = folder.doctypes
  const asksOnce = folder.doctypes.getDocTemplateId(doctypeId) === 'tracking' && fixedQueries.includes(query)
  let definitions: FieldDef[] | undefined
  /** Who has answered them. An administrator may change the folder while its form is open. */
  let answeredBy: BusinessDoctypes | undefined
  let compiled: CompiledFields = {}
  let computed: ReadonlySet<string> = new Set()
  /** What changed since the fields were last asked for. */
  let lastEdits: Row = {}
  const follow = followedPicks[doctypeId]?.begin()

  return {
    ask,
    evaluate,
    evaluateLine,
    /** Whether the texts put a figure of their own into the field, whatever is typed. */
    isComputed: (field: FieldDef) => computed.has(fieldPath(field)),
    edited(path: string, oldValue: unknown, newValue: unknown) {
      lastEdits[`result.${path}`] = { oldValue, newValue }
    },
  }

  function ask(values: Row): FieldDef[] {
    const asked = { ...inputs, selTxn: context, values, diff: lastEdits, ...(overrideFields && { overrideFields }) }
    lastEdits = {}
    return completeFields(folder.doctypes.ask<FieldDef[]>(doctypeId, query, asked) ?? [])
  }

  /** Computes the record in place. The definitions are the same objects as before unless they had to be asked for anew. */
  function evaluate(record: Row, stored: Row): FieldDef[] {
    const { doctypes } = folder
    if (answeredBy !== doctypes || !asksOnce) {
      answeredBy = doctypes
      const isFirst = !definitions
      define(record)
      // The first defaults may bring up further fields.
      if (isFirst && isNew && !asksOnce) define(record)
      compiled = compile(doctypes, definitions!)
      if (!leftOut.includes('expr')) computed = computedFigures(definitions!)
    }
    const compute = () => void doctypes.evaluateFields(doctypeId, definitions!, evaluationInputs(record))
    if (follow) follow(record, stored, compute)
    else compute()
    if (context === 'view' && !overrideFields) keepStored(record, stored)
    return definitions!
  }

  /** Who only reads a record may not see all that its figures come from. So only what it does not have yet is computed. */
  function keepStored(record: Row, stored: Row) {
    for (const path of definitions!.map(fieldPath)) {
      const value = getObjectValueByKey(stored, path) ?? null
      if (value !== null && !isEqual(value, getObjectValueByKey(record, path))) setObjectValueByKey(record, path, clone(value))
    }
  }

  /** Works out the columns of a list for one of its lines alone. */
  function evaluateLine(record: Row, list: FieldDef, columns: FieldDef[], index: number) {
    const given = { ...evaluationInputs(record), editIdx: index, excludeProps: ['expr', ...leftOut] }
    folder.doctypes.evaluateFields(doctypeId, [{ ...list, recordDef: columns }], given)
  }

  function define(record: Row) {
    const known = new Set(definitions?.map(fieldPath))
    definitions = linksFirst(ask(record))
    // A field that has just come up, because another one was filled in.
    const further = definitions.filter((field) => !known.has(fieldPath(field)))
    if (isNew) fillDefaults(further, record, timezone)
  }

  function compile(doctypes: BusinessDoctypes, latest: FieldDef[]): CompiledFields {
    const isAsStored = asksOnce && storedQueries.includes(query) && !overrideFields
    return isAsStored ? doctypes.compiledFolder(doctypeId, context).customField : doctypes.transpileFields(doctypeId, latest)
  }

  function evaluationInputs(row: Row) {
    return { row, lookup: {}, transpiledFns: compiled, selTxn: context, excludeProps: leftOut }
  }
}
