/** Name paths of a condition as places in the stored records, through loops, record lists and document pickers. */
import { vyxUtility } from 'core/utils/vyx-utility'
import type { FieldDef, StoredFieldType } from 'core/utils/vyx-utility/records'
import type { Folders } from './folders'
import { getDbExpr, type OperandType, type SqlOperand } from './operands'
import { dquote } from './sql-text'

/** A joined record or record list element that the rows of a report hold in a column of its own. */
export interface AliasDef {
  doctypeId: string
  aliasType: 'recordset' | 'docpicker'
  /** Of a record list: the id of its field. */
  recId?: string
  /** Set by the compiler on every alias that a text uses, so that the report joins what it needs. */
  flag?: boolean
  [key: string]: unknown
}

/**
 * Whose record is read: of the row that is asked for, of one that the row of a report is joined with, or of any that a search
 * through a whole folder meets.
 */
export type Reach = 'row' | 'joined' | 'searched'

/** A field that a text reads, under whatever name. Of a column of a list it is the list. */
export interface FieldRead {
  doctypeId: string
  field: FieldDef
  reach: Reach
  /** Something in the text computes, and so can end the query at a single record. */
  canFail?: boolean
}

/** Where names are looked up. */
export interface Scope {
  doctypeId: string
  /** Missing in a search. */
  reach?: Reach
  /** The column that holds the record or element whose fields are meant. */
  alias?: string
  aliasDef?: AliasDef
  /** In the body of a loop: the list that it walks. */
  list?: FieldDef
  /** The scope around a loop. */
  outer?: Scope
  /** How many loops are around the name. */
  loops?: number
  inCondition?: boolean
  /** What is empty counts as 0, or as a day long ago. */
  fillsEmpty?: boolean
  /** The row is one of the table, also when the condition is for the rows of a report. */
  isTableRow?: boolean
}

/** A name path on its way to an operand. */
interface Reading {
  field: FieldDef
  /** From the field on. */
  steps: string[]
  /** The record list and position in front of the field. */
  element: string[]
  /** Where that element is stored. */
  storedElement: string[]
  scope: Scope
  reached?: SqlOperand
}

const envTypes: Record<string, OperandType> = {
  'env.employee.id': 'number',
  'env.employee.groups': 'jsonbArray',
  'env.employee.role': 'jsonbArray',
  'env.partner.id': 'number',
  'env.partner.groups': 'jsonbArray',
  'env.partner.role': 'jsonbArray',
}

const rowColumns = ['id', 'createdBy', 'name', 'txnDate']

const rangeTypes: Record<string, OperandType> = { number: 'number', date: 'date', 'datetime-local': 'date', time: 'time' }

/** A condition reads the field, sees it and cannot read it, or takes it for missing. */
type Reader = ((reading: Reading) => SqlOperand | undefined) | 'unreadable' | 'missing'

/** Types that only forms know, as far as records hold their values. */
type FormFieldType = 'hidden' | 'label' | 'barcode' | 'email'

/** `reads` gets each field that a name leads to or through. */
export function createIdentifiers(folders: Folders, fatRowMode: boolean, reads: FieldRead[]) {
  const readers = {
    number: plain('number'),
    hidden: plain('number'),
    switch: plain('boolean'),
    date: plain('date'),
    text: plain('string'),
    textarea: plain('string'),
    label: plain('string'),
    tel: plain('string'),
    barcode: plain('string'),
    select: readSelect,
    range: readRange,
    docpicker: readPicker,
    recordset: (reading) => (reading.steps.length === 1 ? { ...operand(reading, 'jsonbArray'), list: reading.field } : undefined),
    media: 'unreadable',
    location: 'unreadable',
    email: 'unreadable',
    password: 'missing',
    categories: 'missing',
    'map-marker': 'missing',
    mapRoute: 'missing',
    link: 'missing',
  } satisfies Record<StoredFieldType | FormFieldType, Reader>
  const readerOf = (type: string): Reader => (Object.hasOwn(readers, type) ? readers[type as keyof typeof readers] : 'missing')

  return { parseIdentifier, getPrimaryField }

  /** The operand that a name path stands for. `reached` is what led to the folder of the scope. */
  function parseIdentifier(steps: string[], scope: Scope, reached?: SqlOperand): SqlOperand | undefined {
    if (steps[0] === 'env' && scope.alias === undefined && !reached) return parseEnv(steps)
    const reading = getPrimaryField(steps, scope, reached)
    const type = reading.field.type ?? 'text'
    const read = readerOf(type)
    if (typeof read === 'string') throw new Error(`unknown field type${type}`)
    return read(reading)
  }

  function getPrimaryField(steps: string[], scope: Scope, reached?: SqlOperand): Reading {
    const alone = { steps, element: [], storedElement: [], scope, reached }
    const list = scope.list ?? (scope.aliasDef?.aliasType === 'recordset' ? listOf(scope.doctypeId, scope.aliasDef.recId) : undefined)
    const field = list ?? found(getFieldDef(scope.doctypeId, steps[0]), steps)
    reads.push({ doctypeId: scope.doctypeId, field, reach: (!reached && scope.reach) || 'searched' })
    if (list) return { ...alone, field: found(columnOf(list, steps[0]), steps) }
    if (field.type !== 'recordset' || steps.length <= 2 || scope.alias !== undefined) return { ...alone, field }
    const element = steps.slice(0, 2)
    return {
      ...alone,
      field: found(columnOf(field, steps[2]), steps),
      steps: steps.slice(2),
      element,
      storedElement: getExpandedTokens(field, element, scope),
    }
  }

  function listOf(doctypeId: string, listId = ''): FieldDef {
    const list = getFieldDef(doctypeId, listId)
    if (!list) throw new Error(`Invalid token: ${listId}`)
    return list
  }

  function getFieldDef(doctypeId: string, id: string): FieldDef | undefined {
    const field = folders.field(doctypeId, id)
    return readerOf(field?.type ?? 'text') === 'missing' ? undefined : field
  }

  function readSelect(reading: Reading): SqlOperand | undefined {
    const { steps, scope } = reading
    // The rows of a report hold the chosen option, the table holds its id.
    if (fatRowMode && !scope.isTableRow) return steps.length === 2 ? operand(reading, 'string') : undefined
    return steps.length <= 2 ? { ...operand({ ...reading, steps: steps.slice(0, 1) }, 'string'), isOption: true } : undefined
  }

  function readRange(reading: Reading): SqlOperand | undefined {
    const { field, steps } = reading
    if (steps.length !== 2) return undefined
    const rangeType = field.rangeType ?? 'number'
    if (!Object.hasOwn(rangeTypes, rangeType)) throw new Error(`unknown field type${rangeType}`)
    return operand(reading, rangeTypes[rangeType])
  }

  function readPicker(reading: Reading): SqlOperand | undefined {
    const { field, steps } = reading
    if (steps.length > 2) return followPicker(reading)
    const isReference = steps.length === 2 || field.id === 'createdBy'
    return operand(reading, isReference ? folders.idType(pickedFolder(field)) : 'jsonbArray')
  }

  /** Goes on in the folder that the picker picks from. */
  function followPicker({ field, steps, element, storedElement, scope, reached }: Reading): SqlOperand {
    const doctypeId = pickedFolder(field)
    const picked = steps.slice(0, 2)
    const hop: SqlOperand = {
      path: [reached?.path, scope.alias, ...element, ...picked].filter((step) => step !== undefined).join('.'),
      stack: [
        ...(reached?.stack ?? []),
        { type: folders.idType(doctypeId), ...storedAt(field, picked, storedElement, scope), table: folders.table(doctypeId) },
      ],
    }
    return parseIdentifier(steps.slice(2), { doctypeId, isTableRow: true }, hop) ?? hop
  }

  /** The column of a field, and the steps below it. */
  function storedAt(field: FieldDef, steps: string[], storedElement: string[], scope: Scope): { colName: string; dbTokens: string[] } {
    const dbTokens = [...storedElement, ...getExpandedTokens(field, steps, scope)]
    if (scope.alias !== undefined) return { colName: dquote(scope.alias), dbTokens }
    // The creator's column holds the one reference itself, not a list.
    const isColumn = rowColumns.includes(dbTokens[0]) && (dbTokens.length === 1 || dbTokens[0] === 'createdBy')
    if (!isColumn) return { colName: 'attributes', dbTokens }
    const inReport = fatRowMode && !scope.isTableRow
    return { colName: inReport ? dquote(dbTokens[0]) : vyxUtility.camelToSnake(dbTokens[0]), dbTokens: [] }
  }

  function operand({ field, steps, storedElement, scope, reached }: Reading, type: OperandType): SqlOperand {
    return {
      type,
      ...storedAt(field, steps, storedElement, scope),
      doctypeId: scope.doctypeId,
      path: reached?.path ?? '',
      stack: reached?.stack,
    }
  }

  function plain(type: OperandType) {
    return (reading: Reading) => (reading.steps.length === 1 ? operand(reading, type) : undefined)
  }
}

/** A source may leave out the folder that its picker names. */
function pickedFolder({ source, doctypeId }: FieldDef): string {
  return source?.doctypeId ?? doctypeId ?? ''
}

function parseEnv(steps: string[]): SqlOperand {
  const path = steps.join('.')
  if (!Object.hasOwn(envTypes, path)) throw new Error('Unsupported env variable')
  const type = envTypes[path]
  return { type, dbExpr: getDbExpr({ type, colName: 'env', dbTokens: steps.slice(1) }), form: type === 'jsonbArray' ? 'path' : undefined }
}

function getExpandedTokens(field: FieldDef, steps: string[], scope: Scope): string[] {
  const path = vyxUtility.getPathTokens(field.path ?? '')
  if (path[0] !== 'attributes') return steps
  return [...(scope.alias === undefined ? path.slice(1) : path), ...steps.slice(1)]
}

function columnOf({ recordDef }: FieldDef, id: string): FieldDef | undefined {
  return recordDef?.find((column) => column.id === id)
}

function found(field: FieldDef | undefined, steps: string[]): FieldDef {
  if (!field) throw new Error(`Invalid token:${JSON.stringify(steps)}`)
  return field
}
