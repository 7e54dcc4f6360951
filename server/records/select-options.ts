/** The options of a select, as its field declares them. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { commonLists } from './common-lists'

type Option = Record<string, unknown>

const optionsByField = new WeakMap<FieldDef, Map<string, Option>>()

/** The stored form of a chosen option: its id, also where its record or its label was sent. Nothing for what can be no option. */
export function optionId(field: FieldDef, value: unknown): unknown {
  const given = isPlainObject(value) ? idOf(field, value) : value
  if (typeof given !== 'string' && typeof given !== 'number' && typeof given !== 'boolean') return undefined
  const known = optionsOf(field).get(String(given)) ?? labelled(field, given)
  return known ? idOf(field, known) : given
}

/** The option as its source gives it. One that is gone, or that a rule computes, is made from its id. */
export function chosenOption(field: FieldDef, id: unknown): Option {
  const known = optionsOf(field).get(String(id)) ?? retiredOption(field, id)
  if (known) return known
  return field.dataExpr ? { id, name: id } : { id, label: id }
}

/** Records keep options that are not offered any more. */
const retiredOption = (field: FieldDef, id: unknown) =>
  (field.source?.retired as Option[] | undefined)?.find((option) => String(idOf(field, option)) === String(id))

export const optionIds = (field: FieldDef): string[] => [...optionsOf(field).keys()]

/** With those that are not offered any more. */
export const knownOptionIds = (field: FieldDef): string[] => [
  ...optionIds(field),
  ...((field.source?.retired as Option[] | undefined) ?? []).map((option) => String(idOf(field, option))),
]

/** An option that was deleted may still be stored, so a label counts only where no id has that name. */
function labelled(field: FieldDef, given: unknown): Option | undefined {
  if (typeof given !== 'string') return undefined
  const wanted = given.toLowerCase()
  for (const option of optionsOf(field).values()) {
    const { label, text, name } = option
    if ([label, text, name, option[field.textField ?? '']].some((each) => typeof each === 'string' && each.toLowerCase() === wanted))
      return option
  }
  return undefined
}

function optionsOf(field: FieldDef): Map<string, Option> {
  const known = optionsByField.get(field)
  if (known) return known
  const { data, url = '' } = field.source ?? {}
  const list = Object.hasOwn(commonLists, url) ? commonLists[url] : data
  const declared = Array.isArray(list) && !field.dataExpr ? list.filter(isPlainObject) : []
  const options = new Map(declared.map((option) => [String(idOf(field, option)), option]))
  optionsByField.set(field, options)
  return options
}

function idOf({ valueField }: FieldDef, option: Option): unknown {
  return option[valueField || 'id'] ?? option.id ?? option.value
}
