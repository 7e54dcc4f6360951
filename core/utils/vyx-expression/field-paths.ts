/** Texts name fields by id. Here the names become the paths under which a record keeps the fields. */
import { type PathStep, readPath } from 'core/utils/vyx-utility/record-paths'
import type { FieldDef } from 'core/utils/vyx-utility/records'
import type { ExprNode, FunctionNode } from 'expressions/parse'

export type FieldsOf = (doctypeId: string) => FieldDef[]

/** Where the next step of a path is looked up. */
interface Place {
  fields: FieldDef[]
  /** Members of a list's element keep their names. */
  ofElement: boolean
}

/** What the enclosing loops bind: the place of an element's members, or nothing for an accumulator or an index. */
type Bound = ReadonlyMap<string, Place | null>

/** Rewrites the names of a folder's fields in place. */
export function nameFieldPaths(statements: ExprNode[], doctypeId: string, fieldsOf: FieldsOf): void {
  const folder: Place = { fields: fieldsOf(doctypeId), ofElement: false }
  for (const statement of statements) rewrite(statement, new Map())

  function rewrite(node: ExprNode, bound: Bound): void {
    if (node.type === 'Identifier') node.value = follow(node.value, bound).path
    else if (node.type === 'Function') rewriteArguments(node, bound)
    else for (const side of [node.left, node.right]) if (side) rewrite(side, bound)
  }

  function rewriteArguments({ value: name, right: { value: args } }: FunctionNode, bound: Bound): void {
    const names = args[1]
    if (!Array.isArray(names)) {
      for (const arg of args) rewrite(arg as ExprNode, bound)
      return
    }
    const [list, , body, initial] = args as [ExprNode, ExprNode[], ExprNode[], ExprNode?]
    const inner = new Map(bound)
    const elementName = names[name === 'reduce' ? 1 : 0]
    const element = elementOf(list, bound)
    for (const each of names) if (each.value !== undefined) inner.set(each.value as string, each === elementName ? element : null)
    rewrite(list, bound)
    if (initial) rewrite(initial, bound)
    for (const statement of body) rewrite(statement, inner)
  }

  /** Of a list that is no field, nothing is known: its elements may have members like the folder's own fields. */
  function elementOf(list: ExprNode, bound: Bound): Place {
    if (list.type === 'Function' && list.value === 'filter') return elementOf(list.right.value[0] as ExprNode, bound)
    const place = list.type === 'Identifier' ? follow(list.value, bound).place : undefined
    return place ?? { ...folder, ofElement: true }
  }

  /** The path in the record, and where its last step leads. */
  function follow(path: string, bound: Bound): { path: string; place?: Place } {
    const steps = readPath(path)
    const { name } = steps[0]!
    if (name === 'env') return { path }
    const element = bound.get(name)
    if (element === null) return { path }
    let place: Place | undefined = element ?? folder
    const written = element ? [textOf(steps.shift()!)] : []
    for (const step of steps) {
      const field: FieldDef | undefined = place?.fields.find((each) => each.id === step.name)
      written.push(textOf(field?.path && !place!.ofElement ? { ...step, name: field.path } : step))
      place = field ? behind(field) : place?.ofElement ? place : undefined
    }
    return { path: written.join('.'), place }
  }

  /** Where the steps behind a field are looked up: in the folder that it refers to, or among the columns of its lines. */
  function behind(field: FieldDef): Place | undefined {
    if (field.type === 'recordset') return { fields: field.recordDef ?? [], ofElement: true }
    const refers = field.type === 'docpicker' || (field.type === 'select' && !isEmptyList(field.source?.data))
    return refers && field.source?.doctypeId ? { fields: fieldsOf(field.source.doctypeId), ofElement: false } : undefined
  }
}

function isEmptyList(value: unknown): boolean {
  return Array.isArray(value) && !value.length
}

const textOf = ({ name, keys }: PathStep) => name + keys.map((key) => `[${key}]`).join('')
