/**
 * Permissions, notification conditions and list filters as an SQL condition over a folder's table. Only comparisons of names
 * and constants have a form, joined by and, or and not. Whatever else a text holds fails its export.
 */
import { logAbout } from 'core/utils/vyx-utility/log-writer'
import { log } from 'core/utils/vyx-utility/logging'
import { camelToSnake } from 'core/utils/vyx-utility/objects'
import type { FieldDef } from 'core/utils/vyx-utility/records'
import { quote } from 'expressions/compile/sql/sql-text'
import { type ExprNode, literalText, type OperatorNode, parse } from 'expressions/parse'
import { type FieldLibrary, fieldsById } from './field-places'

/** `env` holds the caller's values by their full names, such as "env.employee.id". */
export type ConditionExporter = (text: unknown, env: Record<string, unknown>, doctypeId: string) => string | null | undefined

type Domain = 'txnPermissions' | 'txnNotifications' | 'filter'
/** How an operand enters a comparison: as JSON, or as text where a pattern is matched. */
type Mode = 'value' | 'text'

interface Operand {
  form: Record<Mode, () => string>
  name?: string
  /** Of a custom field, which an equality looks up in the indexed document. */
  custom?: FieldDef
  /** The literal of a constant. */
  literal?: string
}

const operators: Record<string, string> = { '==': '=', '!=': '!=', '>=': '>=', '>': '>', '<=': '<=', '<': '<', contains: '@>' }
const nullOperators: Record<string, string> = { '=': 'is', '!=': 'is not' }
const groupNames = ['env.employee.groups', 'env.partner.groups']
const idNames = ['env.employee.id', 'env.partner.id']
const listNames = ['groups', ...groupNames]

export function conditionExporter(domain: Domain): (library: FieldLibrary) => ConditionExporter {
  const unreadable = domain === 'filter' ? 'true' : null
  return (library) => (text, env, doctypeId) => {
    if (typeof text !== 'string') return unreadable ?? undefined
    try {
      const statements = parse(text)
      if (statements.length !== 1) return 'true'
      return writeCondition(
        statements[0],
        operandReader(domain, env, () => fieldsById(library, doctypeId)),
      )
    } catch (failure) {
      logAbout({ type: doctypeId }, 'ERROR !!!! :', failure instanceof Error ? failure.message : failure)
      log('Reached Error ret :', null)
      return unreadable
    }
  }
}

type OperandReader = (node: ExprNode) => Operand

function writeCondition(node: ExprNode, read: OperandReader): string {
  if (node.type === 'Operand' && (node.value === 'true' || node.value === 'false')) return node.value
  if (node.type === 'Function' && node.value === 'not') return ` not ${writeCondition(node.right.value[0] as ExprNode, read)}`
  if (node.type !== 'Operator') throw new Error(`no condition: ${node.value}`)
  if (node.value !== 'and' && node.value !== 'or') return ` ( ${writeComparison(node, read)} ) `
  return ` ( ${writeCondition(node.left, read)} ${node.value} ${writeCondition(node.right, read)} ) `
}

function writeComparison({ value, left, right }: OperatorNode, read: OperandReader): string {
  if (value === 'containedIn') return writeComparison({ type: 'Operator', value: 'contains', left: right, right: left }, read)
  if (!operators[value]) throw new Error(`no SQL operator for ${value}`)
  const [a, b] = [read(left), read(right)]
  const matchesPattern = value === 'contains' && (a.name ? !listNames.includes(a.name) : a.literal?.startsWith('"'))
  const operator = matchesPattern ? '~' : operators[value]
  if (a.name && b.literal === 'null') return `${a.form.text()} ${nullOperators[operator] ?? operator} null`
  if (a.custom && b.literal && operator === '=') return writeContainment(a.custom, b.literal)
  const mode = matchesPattern ? 'text' : 'value'
  return `${a.form[mode]()} ${operator} ${b.form[mode]()}`
}

function writeContainment({ id, type }: FieldDef, literal: string): string {
  const json = jsonText(literal)
  return `attributes @> ${quote(`{"customFields":{"${id}": ${type === 'docpicker' ? `[${json}]` : json}}}`)}::jsonb`
}

/** Asks for the folder's fields when the first one is named. */
function operandReader(domain: Domain, env: Record<string, unknown>, askFields: () => Map<string | undefined, FieldDef>): OperandReader {
  let fields: Map<string | undefined, FieldDef> | undefined
  return (node) => {
    if (node.type === 'Operand' && node.value !== undefined) return constantOperand(node.value)
    if (node.type !== 'Identifier') throw new Error(`no SQL form of ${node.value}`)
    const name = node.value
    if (groupNames.includes(name) || idNames.includes(name)) return { name, form: environmentForm(name, domain, env[name]) }
    fields ??= askFields()
    const field = /^\w+$/.test(name) ? fields.get(name) : undefined
    if (!field) throw new Error(`unknown name ${name}`)
    const isColumn = (field.displayOrder ?? 0) < 0
    return isColumn ? { name, form: columnForm(name, field) } : { name, form: customForm(name, field), custom: field }
  }
}

function environmentForm(name: string, domain: Domain, value: unknown): Operand['form'] {
  if (domain !== 'filter') return { value: () => `to_jsonb("${name}")`, text: () => `"${name}"::text` }
  const write = (): string => {
    if (groupNames.includes(name)) return `${quote(JSON.stringify(value ?? []))}::jsonb`
    if (typeof value !== 'number' || !Number.isFinite(value)) throw new Error(`${name} is no number`)
    return `to_jsonb(${value})`
  }
  return { value: write, text: write }
}

function columnForm(name: string, { type, doctype }: FieldDef): Operand['form'] {
  const column = camelToSnake(name)
  const keepsType = type === 'number' || type === 'switch' || (type === 'docpicker' && doctype !== 'groups') || name === 'groups'
  return { value: () => (keepsType ? `to_jsonb(${column})` : `to_jsonb(${column}::text)`), text: () => `(${column}::text)` }
}

/** A picked record is stored as a list, whose first element counts. */
function customForm(name: string, { type }: FieldDef): Operand['form'] {
  const place = `attributes->'customFields'`
  if (type === 'docpicker') return { value: () => `(${place}->'${name}'->0)`, text: () => `(${place}->'${name}'->>0)` }
  return { value: () => `(${place}->'${name}')`, text: () => `(${place}->>'${name}')` }
}

function constantOperand(literal: string): Operand {
  return { literal, form: constantForm(literal) }
}

function constantForm(literal: string): Operand['form'] {
  if (literal.startsWith('"')) {
    const text = `${quote(literalText(literal))}::text`
    return { value: () => `to_jsonb(${text})`, text: () => `(${text})` }
  }
  if (literal.startsWith('[') || literal === '{}') {
    const list = () => `${quote(literal === '{}' ? '[]' : jsonText(literal))}::jsonb`
    return { value: list, text: () => `${list()}::text` }
  }
  if (literal === 'null') return { value: () => 'to_jsonb(null::text)', text: () => '(null::text)' }
  return { value: () => `to_jsonb(${jsonText(literal)})`, text: () => `(${quote(jsonText(literal))})` }
}

/** The JSON of a literal, whose texts know fewer escapes than JSON and whose numbers may begin with a point. */
function jsonText(literal: string): string {
  if (literal === '{}' || literal === 'true' || literal === 'false') return literal
  if (literal.startsWith('"')) return JSON.stringify(literalText(literal))
  if (literal.startsWith('[')) return literal.replace(/"(?:[^"\\]|\\[\s\S])*"|[^",[\]]+/g, jsonText)
  const number = Number(literal)
  if (!Number.isFinite(number)) throw new Error(`no SQL form of ${literal}`)
  return JSON.stringify(number)
}
