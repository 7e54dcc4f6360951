/** What new records start with, in the form in which the field's control would store it. */
import { type FieldDef, startValue } from 'core/lib/vyx-doctypes'
import { chosenOptions, firstOption, givenOptions } from 'core/utils/vyx-template/options'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { isSection, typeOf } from './field-list'

/**
 * Writes the defaults of fields that have no value. A null is a value: somebody left the field empty. What lies in a section
 * gets its defaults when the section is opened, or else when the record is saved.
 */
export function fillDefaults(fields: FieldDef[], record: object, timezone?: string): void {
  for (const field of fields) {
    if (isSection(field) || typeOf(field) === 'link') continue
    const before = valueOfField(record, field)
    const value = (defaultOf[typeOf(field)] ?? plainDefault)({ ...field, defaults: startValue(field, timezone) }, before)
    if (value !== undefined && value !== before) vyxUtility.setObjectValueByKey(record, fieldPath(field), value)
  }
}

type DefaultOf = (field: FieldDef, before: unknown) => unknown
type Members = Record<string, unknown>

const plainDefault: DefaultOf = ({ defaults }, before) => (before === undefined ? vyxUtility.clone(defaults ?? undefined) : before)

const defaultOf: Record<string, DefaultOf> = {
  select(field, before) {
    const value = before === undefined ? (field.defaults ?? undefined) : before
    const options = field.dataExpr ? [] : givenOptions(field)
    return value === undefined ? firstOption(field, options) : chosenOptions(field, options, value)
  },
  checkboxgroup({ defaults }, before) {
    const flags = Array.isArray(defaults) ? Object.fromEntries(defaults.map((value) => [value, true])) : defaults
    const isTouched = Object.values((before ?? {}) as Members).some((flag) => typeof flag === 'boolean')
    return flags && !isTouched ? { ...(before as Members), ...(flags as Members) } : before
  },
  range({ defaults }, before) {
    const { rangeType, min, max } = (defaults ?? {}) as Members
    return defaults && rangeType !== null ? withMissing(before, { rangeType, min, max }) : before
  },
  typedrange({ defaults, data }, before) {
    const { type, min, max } = (defaults ?? {}) as Members
    if (type === 'date' || type === 'datetime-local') return withMissing(before, { type, userMin: min, userMax: max })
    const types = (data as { type?: { value: unknown; conversionFactor?: number }[] } | undefined)?.type ?? []
    const factor = types.find(({ value }) => value === type)?.conversionFactor
    if (factor === undefined) return before
    const inUnits = (amount: unknown) => ((amount ?? null) === null ? undefined : vyxUtility.divide(amount, factor))
    return withMissing(before, { type, userMin: inUnits(min), userMax: inUnits(max) })
  },
}

/** Adds members where the value has nothing. */
function withMissing(before: unknown, members: Members): unknown {
  const value = { ...(before as Members | undefined) }
  for (const [name, member] of Object.entries(members)) if ((member ?? undefined) !== undefined) value[name] ??= member
  return Object.keys(value).length > 0 ? value : before
}
