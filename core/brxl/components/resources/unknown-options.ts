import type { FieldDef } from 'core/lib/vyx-doctypes'
import { type ExprNode, listItems, literalText, processNodes } from 'expressions/parse'
import { type FieldPlaces, namedFields } from './named-fields'
import { groupNames } from './settings-rules'

/** Sentences about the options that a text compares a choice with, or gives it, and that the choice does not have. */
export function unknownOptions(places: FieldPlaces, folderId: string, statements: ExprNode[]): string[] {
  const choices = new Map<ExprNode, FieldDef>()
  for (const { node, field } of namedFields(places, folderId, statements)) {
    if (standsForChoice(String(node.value), field)) choices.set(node, field)
  }
  return writtenBeside(new Set(choices.keys()), statements, ['=', '==', '!=', 'containedIn']).flatMap(({ name, option }) => {
    const field = choices.get(name)!
    const known = optionsOf(field)
    return known.length > 0 && !known.includes(option) ? `"${field.label || field.id}" has no option "${option}".` : []
  })
}

/** Partners may have groups that no employee can have. */
const groupsOfUser = /^(env\.employee\.groups|envGroups)$/

/** Sentences about the groups in which a text wants the user to be and that there are not. */
export function unknownGroups(known: string[], statements: ExprNode[]): string[] {
  return writtenBeside(groupNames(statements, groupsOfUser), statements, ['=', '==', '!=', 'contains', 'containedIn'])
    .filter(({ option }) => !known.includes(option))
    .map(({ option }) => `There is no group "${option}".`)
}

/** The texts and numbers with which the names are compared. */
function writtenBeside(names: Set<ExprNode>, statements: ExprNode[], operators: string[]): { name: ExprNode; option: string }[] {
  const found: { name: ExprNode; option: string }[] = []
  if (names.size > 0) processNodes(statements, compare)
  return found

  function compare({ value: operator, left, right }: ExprNode) {
    if (!left || !right || !operators.includes(String(operator))) return
    for (const [name, beside] of [[left, right] as const, [right, left] as const]) {
      if (names.has(name)) found.push(...writtenIn(beside).map((option) => ({ name, option })))
    }
  }
}

/** The choice itself or its id, and not its label. */
function standsForChoice(path: string, { id, type, dataExpr }: FieldDef): boolean {
  return type === 'select' && !dataExpr && new RegExp(`(^|\\.)${id}(\\[\\d+\\])*(\\.id)?$`).test(path)
}

/** Those that are written down, also when they are no longer offered. */
function optionsOf({ source, valueField }: FieldDef): string[] {
  const { data, retired } = (source ?? {}) as { data?: unknown; retired?: unknown }
  const options = [data, retired].filter(Array.isArray).flat() as Record<string, unknown>[]
  return options.map((option) => String(option[valueField || 'id'] ?? option.id ?? option.value))
}

/** The texts and numbers that stand there, also as the results of `if`. */
function writtenIn(node: ExprNode): string[] {
  if (node.type === 'Function' && node.value === 'if') return (node.right.value.slice(1) as ExprNode[]).flatMap(writtenIn)
  const literal = node.type === 'Operand' ? (node.value ?? '') : ''
  if (literal.startsWith('[')) return listItems(literal).map(String)
  if (literal.startsWith('"')) return [literalText(literal)].filter(Boolean)
  return /^-*[\d.]+$/.test(literal) ? [literal] : []
}
