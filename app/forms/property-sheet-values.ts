/**
 * Between a plain record and the form in which a property sheet keeps it: each scalar wrapped as `{ value }`, under a mark.
 * Nothing here calls it yet.
 */
import { isPlainObject, memberNames, writeMember } from 'core/utils/vyx-utility/members'

type Row = Record<string, unknown>

const mark = '___vyx'

export const vyxTransform = {
  toPropSheetValues: (record: unknown): Row | undefined =>
    isPlainObject(record) ? (vyxTransform.setProperty({ [mark]: null }, record) as Row) : undefined,

  fromPropSheetValues(record: unknown): Row | undefined {
    if (!isPlainObject(record)) return undefined
    const { [mark]: _mark, ...members } = JSON.parse(JSON.stringify(record)) as Row
    return plainMembers(members)
  },

  /** Adds the members of `data`, wrapped where the target is. */
  setProperty(target: unknown, data: unknown): unknown {
    if (!isPlainObject(target) || !isPlainObject(data)) return target
    const isWrapped = Object.hasOwn(target, mark)
    for (const name of memberNames(data)) writeMember(target, name, isWrapped ? wrapped(data[name]) : data[name])
    return target
  },
}

const isScalar = (value: unknown) => (typeof value !== 'object' && typeof value !== 'function') || value === null

function wrapped(value: unknown): unknown {
  if (isScalar(value)) return { value: typeof value === 'boolean' ? value : (value ?? null) === null ? null : String(value) }
  if (Array.isArray(value)) return value.every(isScalar) ? value.map((each) => ({ value: each })) : value
  return isPlainObject(value) && Object.hasOwn(value, '_xtl') ? { value } : value
}

const plainMembers = (record: Row): Row => Object.fromEntries(Object.entries(record).map(([name, value]) => [name, plain(value)]))

const isWrapper = (value: unknown): value is { value: unknown } =>
  isPlainObject(value) && Object.keys(value).length === 1 && Object.hasOwn(value, 'value')

function plain(value: unknown): unknown {
  if (Array.isArray(value)) {
    if (!value.every((each) => each === null || isWrapper(each))) return value
    return value.flatMap((each) => (each?.value ? [each.value] : []))
  }
  if (isWrapper(value)) return value.value
  if (!isPlainObject(value)) return value
  return Object.keys(value).length > 0 ? plainMembers(value) : null
}
