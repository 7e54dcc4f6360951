/**
 * A folder's texts at work: what a field computes, which options it has, whether it is locked, hidden or invalid.
 * Compiling is the costly step and happens once, evaluating happens after every edit.
 */
import { isWritten } from 'core/brxl/components/written-texts'
import type { ExpressionService, TranspiledFn } from 'core/utils/vyx-expression'
import { vyxUtility } from 'core/utils/vyx-utility'
import { fieldPath } from 'core/utils/vyx-utility/records'
import type { CompiledFields, CompiledTxns, DoctypeArgs, EvaluationInputs, FieldDef, TxnDef } from './types'

/** In the order of evaluation: a computed value stands in the record before the rest of its field is worked out. */
const fieldTexts = ['expr', 'dataExpr', 'readonlyExpr', 'visibleExpr', 'validExpr'] as const

type FieldText = (typeof fieldTexts)[number]
type Switch = 'readonly' | 'visible' | 'valid'

const switches: Partial<Record<FieldText, { target: Switch; usual: boolean }>> = {
  readonlyExpr: { target: 'readonly', usual: false },
  visibleExpr: { target: 'visible', usual: true },
  validExpr: { target: 'valid', usual: true },
}

/** The compiled texts by field key. With `currentPath` only those of that recordset's columns. */
export function transpileFields(
  expressions: ExpressionService,
  args: DoctypeArgs,
  doctypeId: string,
  fields: FieldDef[],
  currentPath?: string,
): CompiledFields {
  const transpile = expressions.transpile({ doctypeId, fields }, args)
  const compile = (field: FieldDef, key: string): [string, Record<string, TranspiledFn>][] => {
    const texts = fieldTexts
      .filter((name) => isWritten(field[name]))
      .map((name) => [name, transpile({ expr: field[name], isRule: name in switches })])
    return texts.length > 0 ? [[key, Object.fromEntries(texts)]] : []
  }
  const compileColumns = (list: FieldDef, listKey: string) =>
    columnsOf(list).flatMap((column) => compile(column, fieldKey(column, listKey)))

  if (currentPath !== undefined) {
    const list = fields.find(({ path, id }) => path === currentPath || id === currentPath)
    return Object.fromEntries(list ? compileColumns(list, currentPath) : [])
  }
  return Object.fromEntries(fields.flatMap((field) => [...compile(field, fieldKey(field)), ...compileColumns(field, fieldKey(field))]))
}

/** The compiled permissions by transaction id. */
export function transpileTxns(
  expressions: ExpressionService,
  args: DoctypeArgs,
  doctypeId: string,
  fields: FieldDef[],
  txns: Record<string, TxnDef> = {},
): CompiledTxns {
  const transpile = expressions.transpile({ doctypeId, fields }, args)
  const guarded = Object.entries(txns).filter(([, txn]) => isWritten(txn?.permissions))
  return Object.fromEntries(
    guarded.map(([id, { permissions }]) => [id, { permissions: transpile({ expr: permissions, isRule: true }) as TranspiledFn }]),
  )
}

/** Applies the compiled texts to the fields, in place, and answers the same list. */
export function evaluateFields(
  expressions: ExpressionService,
  args: DoctypeArgs,
  fields: FieldDef[],
  inputs: EvaluationInputs,
  currentPath?: string,
): FieldDef[] {
  const evaluate = expressions.evaluate({ row: inputs.row, lookup: inputs.lookup }, args)
  const texts = fieldTexts.filter((name) => !inputs.excludeProps?.includes(name))
  const openLine = inputs.editIdx ?? undefined

  const apply = (field: FieldDef, listKey?: string) => {
    const key = fieldKey(field, listKey)
    for (const name of texts) {
      const expr = field[name]
      const transpiledFn = isWritten(expr) ? inputs.transpiledFns?.[key]?.[name] : undefined
      if (!transpiledFn) setUsual(field, name)
      else if (listKey === undefined) applyToField(field, name, evaluate({ expr, transpiledFn }))
      else applyToColumn(field, name, transpiledFn, openLine, (fn) => evaluate({ expr, transpiledFn: fn }))
    }
    if (inputs.selTxn === 'view') field.readonly = true
    for (const column of columnsOf(field)) apply(column, key)
  }

  for (const field of fields) apply(field, currentPath)
  return fields
}

function setUsual(field: FieldDef, name: FieldText) {
  const to = switches[name]
  if (to) field[to.target] ??= to.usual
}

/** Anything but true or false, such as the null of a text that failed, locks or hides the field or makes it invalid. */
function applyToField(field: FieldDef, name: FieldText, result: unknown) {
  const to = switches[name]
  if (to) field[to.target] = typeof result === 'boolean' ? result : !to.usual
  else if (name === 'dataExpr') setOptions(field, result)
}

/**
 * The text of a column gives one result for each line: that of the open line counts, else all together. Long lists have
 * hundreds of lines, so nothing is worked out for lines that do not count.
 */
function applyToColumn(
  field: FieldDef,
  name: FieldText,
  transpiledFn: TranspiledFn,
  openLine: number | undefined,
  evaluate: (transpiledFn: TranspiledFn) => unknown,
) {
  const to = switches[name]
  const ofOpenLine = () => (openLine === undefined ? null : (evaluate(ofLine(transpiledFn, openLine)) ?? null))
  if (name === 'expr') evaluate(transpiledFn)
  else if (to) field[to.target] = (ofOpenLine() as boolean | null) ?? together(evaluate(transpiledFn), !to.usual)
  else {
    const options = ofOpenLine()
    if (options !== null) setOptions(field, options)
  }
}

function ofLine(transpiledFn: TranspiledFn, line: number): TranspiledFn {
  const { elementAt } = transpiledFn
  if (elementAt) return (row, lib) => elementAt(row, lib, line)
  return (row, lib) => {
    const lines = transpiledFn(row, lib)
    return Array.isArray(lines) ? lines[line] : null
  }
}

function together(lines: unknown, withoutLines: boolean): boolean {
  return Array.isArray(lines) && lines.length > 0 ? lines.every(Boolean) : withoutLines
}

/** A list that stands there is refilled, so that its control sees the change. It must never be a list of the record itself. */
function setOptions(field: FieldDef, options: unknown) {
  vyxUtility.setObjectValueByKey(field, 'source.data', Array.isArray(options) ? [...options] : options)
}

function columnsOf(field: FieldDef): FieldDef[] {
  return field.type === 'recordset' ? (field.recordDef ?? []) : []
}

function fieldKey(field: FieldDef, listKey?: string): string {
  return listKey === undefined ? fieldPath(field) : `${listKey}.${fieldPath(field)}`
}
