import { type FieldDef, writtenText } from 'core/lib/vyx-doctypes'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { remember } from 'core/utils/vyx-utility/remember'
import { type ExprNode, parse, processNodes } from 'expressions/parse'
import { typeOf } from './field-list'

/** The places of figures that the folder's texts work out from others, whatever stands there. Nobody enters these. */
export function computedFigures(fields: FieldDef[]): ReadonlySet<string> {
  const computed = new Set(fields.flatMap(({ expr }) => overwritten(writtenText(expr) ?? '')))
  return new Set(fields.filter((field) => typeOf(field) === 'number' && computed.has(field.id!)).map(fieldPath))
}

/** The names that get a new value without a look at the one before. */
const overwritten = remember(1000, (text: string): string[] => {
  try {
    return parse(text).flatMap((statement) =>
      statement.type === 'AssignmentOperator' && !reads(statement.right, statement.left.value) ? [statement.left.value] : [],
    )
  } catch {
    return []
  }
})

function reads(node: ExprNode, name: string): boolean {
  let isRead = false
  processNodes([node], ({ type, value }) => {
    if (type === 'Identifier' && value === name) isRead = true
  })
  return isRead
}
