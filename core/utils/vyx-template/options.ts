/** One option of a select, and how a stored value finds it. */
import { isObject } from 'core/utils/vyx-utility/objects'
import { getObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import type { FieldDef } from 'core/utils/vyx-utility/records'

export type Option = Record<string, unknown>

/** What identifies an option: the member that the field names, else its id or value. */
export function optionKey({ valueField }: FieldDef, option: Option): unknown {
  const keys = [getObjectValueByKey(option, valueField || 'id'), option.id, option.value]
  return keys.find((key) => (key ?? '') !== '')
}

/** The option for a stored value, which may be the whole option, its key or its label. Nothing for one that is gone. */
export function findOption(field: FieldDef, options: readonly Option[], value: unknown): Option | undefined {
  const key = isObject(value) ? optionKey(field, value as Option) : value
  if ((key ?? '') === '') return undefined
  const wanted = String(key)
  return options.findLast((option) => String(optionKey(field, option)) === wanted) ?? options.find((option) => isLabelled(option, wanted))
}

/** Some defaults are written as "male" where the option is { id: "M", label: "Male" }. */
const isLabelled = ({ label, text, name }: Option, wanted: string) =>
  [label, text, name].some((each) => typeof each === 'string' && each.toLowerCase() === wanted.toLowerCase())

/** The stored value with each part of it replaced by a copy of its option, since texts write into records. What has none stays. */
export function chosenOptions(field: FieldDef, options: readonly Option[], value: unknown): unknown {
  const inOrder = (each: unknown) => {
    const option = findOption(field, options, each)
    return option ? { ...option } : each
  }
  return Array.isArray(value) ? value.map(inOrder) : inOrder(value)
}

/** A text field such as "locations.city" offers the entries of a list inside the first row. */
export const isListOption = ({ textField }: FieldDef) => textField?.includes('.') ?? false

/** The options that stand in the definition itself. */
export const givenOptions = ({ source }: FieldDef): Option[] => (Array.isArray(source?.data) ? (source.data as Option[]) : [])

/** With those that are not offered any more, which records may still have. */
export const knownOptions = (field: FieldDef): Option[] => [
  ...givenOptions(field),
  ...((field.source?.retired as Option[] | undefined) ?? []),
]

/** The choice of a select that may not be empty. */
export function firstOption(field: FieldDef, options: readonly Option[]): unknown {
  const [first] = options
  if (!first || !isNotNull(field)) return undefined
  const stored = isListOption(field) ? first.id : { ...first }
  return field.allowMultiple ? [stored] : stored
}

export const isNotNull = ({ notnull }: FieldDef) => Boolean(notnull) && String(notnull) !== 'false'
