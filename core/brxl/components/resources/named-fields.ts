import { askFolder } from 'core/brxl/components/ask-folder'
import type { DoctypeArgs, FieldDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { type ExprNode, type FunctionNode, processNodes } from 'expressions/parse'

/** Where the names of a text lead. */
export interface FieldPlaces {
  fieldsOf(folderId: string): FieldDef[]
  /** The folder that a field picks records from, or an empty text. */
  pickedFolder(field: FieldDef): string
}

export interface NamedField {
  folderId: string
  field: FieldDef
  /** Of a list: the column that is named of its lines. */
  column?: FieldDef
  /** The name in the text. */
  node: ExprNode
}

interface Place {
  folderId: string
  fields: FieldDef[]
  /** Whose lines these are: the fields are its columns. */
  list?: FieldDef
}

/** The fields that a text about the records of a folder names, each with its folder, also behind pickers and in loops. */
export function namedFields({ fieldsOf, pickedFolder }: FieldPlaces, folderId: string, statements: ExprNode[]): NamedField[] {
  const named: NamedField[] = []
  const placeOf = (id: string): Place => ({ folderId: id, fields: fieldsOf(id) })

  processNodes(statements, (node, enclosing) => {
    if (node.type === 'Identifier') follow(node.value, enclosing, node)
  })
  return named

  /** The place behind a path. */
  function follow(path: string, enclosing: FunctionNode[], node?: ExprNode): Place | undefined {
    const steps = vyxUtility.getPathTokens(path)
    // The list itself stands outside of its loop.
    const loop = enclosing.findIndex((each) => each.right.value[0] !== node && elementNames(each).includes(steps[0]))
    const list = loop >= 0 ? enclosing[loop]!.right.value[0] : undefined
    let place: Place | undefined = placeOf(folderId)
    if (list) {
      steps.shift()
      place = !Array.isArray(list) && list.type === 'Identifier' ? follow(list.value, enclosing.slice(loop + 1)) : undefined
    }
    for (const step of steps.filter((each) => !/^\d+$/.test(each))) {
      const field: FieldDef | undefined = place?.fields.find(({ id }) => id === step)
      if (!field) return undefined
      const { folderId, list }: Place = place!
      if (node && folderId) named.push({ folderId, ...(list ? { field: list, column: field } : { field }), node })
      place = field.type === 'recordset' ? { folderId, fields: field.recordDef ?? [], list: field } : placeOf(pickedFolder(field))
    }
    return place
  }
}

/** What a loop calls the entries of its list. */
export function elementNames({ right }: FunctionNode): (string | undefined)[] {
  const names = right.value[1]
  return Array.isArray(names) ? names.map(({ value }: ExprNode) => value as string | undefined) : []
}

/** The places of all folders of a business, each asked for once. */
export function placesOf(vyxDoctypes: VyxDoctypes, args: DoctypeArgs): FieldPlaces {
  const known = new Map<string, FieldDef[]>([['', []]])
  const ask = (id: string) => askFolder<FieldDef[]>(vyxDoctypes, args, id, 'fields', { selTxn: 'brixel' }) ?? []
  return {
    fieldsOf(id) {
      if (!known.has(id)) known.set(id, ask(id))
      return known.get(id)!
    },
    pickedFolder: ({ type, doctypeId, source }) => (type === 'docpicker' && doctypeId) || source?.doctypeId || '',
  }
}
