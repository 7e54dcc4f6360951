import type { FieldDef } from 'core/lib/vyx-doctypes'
import { type ExprNode, listItems, literalText, processNodes } from 'expressions/parse'
import { type FieldPlaces, namedFields } from './named-fields'

/** Sentences about the options that a text compares a choice with, or gives it, and that the choice does not have. */
export function unknownOptions(places: FieldPlaces, folderId: string, statements: ExprNode[]): string[] {
  const choices = new Map<ExprNode, FieldDef>()
  for (const { node, field } of namedFields(places, folderId, statements)) {
    if (standsForChoice(String(node.value), field)) choices.set(node, field)
  }
  const found: string[] = []
  if (choices.size > 0) processNodes(statements, compare)
  return found

  function compare({ value: operator, left, right }: ExprNode) {
    if (!left || !right || !comparing.has(String(operator))) return
    for (const [name, beside] of [[left, right] as const, [right, left] as const]) {
      const field = choices.get(name)
      if (!field) continue
      const known = optionsOf(field)
      for (const option of writtenIn(beside)) {
        if (known.length > 0 && !known.includes(option)) found.push(`"${field.label || field.id}" has no option "${option}".`)
      }
    }
  }
}

const comparing = new Set(['=', '==', '!=', 'containedIn'])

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
