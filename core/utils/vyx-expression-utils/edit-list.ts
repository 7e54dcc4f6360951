/** A transaction's actions as the edits that the server applies, and the fields that it asks the user for. */
import { camelToSnake } from 'core/utils/vyx-utility/objects'
import { type AssignmentNode, parse } from 'expressions/parse'
import { columnsOf, constantText, customPath, type FieldLibrary } from './field-places'

interface TxnEdit {
  /** "setVal": the user gives the value of a numbered field. "nextVal": the server takes the next number. */
  action: 'update' | 'setVal' | 'nextVal'
  field: string
  /** A column, or a path under the custom fields. */
  path: string
  /** A constant as text, or where the user's input holds the value. Missing where the server computes it. */
  value?: string | { userInput: string }
}

interface TxnEdits {
  edits: TxnEdit[]
  /** Ids of the fields whose value comes from the user. */
  userInputFields: string[]
}

export type EditListExporter = (actions: unknown, doctypeId: string) => TxnEdits

export function editListExporter(library: FieldLibrary): EditListExporter {
  return (actions, doctypeId) => {
    if (typeof actions !== 'string' || actions === '') return { edits: [], userInputFields: [] }
    const columns = columnsOf(library, doctypeId)
    const edits = parse(actions)
      .filter((statement) => statement.type === 'AssignmentOperator')
      .map((assignment) => editOf(assignment, columns))
    return { edits, userInputFields: edits.filter(({ value }) => typeof value === 'object').map(({ field }) => field) }
  }
}

function editOf({ left, right }: AssignmentNode, columns: ReadonlySet<string>): TxnEdit {
  const field = left.value
  const isColumn = columns.has(field)
  const edit: TxnEdit = { action: 'update', field, path: isColumn ? camelToSnake(field) : customPath(field) }
  if (right.type === 'Operand') return { ...edit, value: constantText(right.value) }
  if (right.type !== 'Identifier') return edit
  const userInput = isColumn ? field : customPath(field)
  if (right.value === 'userInput') return { ...edit, value: { userInput } }
  if (right.value === 'setVal') return { ...edit, action: 'setVal', value: { userInput } }
  return right.value === 'nextVal' ? { ...edit, action: 'nextVal' } : edit
}
