/** Values that change at given days. Their fields hold a list of them in place of a single one. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { typeOf } from './field-list'
import type { Row } from './record-form'

interface DatedValue {
  effectiveDate: string
  value: unknown
}

/** The value that counts at the date; null before the first one. */
export function lookupTimeVaryingVal(values: unknown, date: Date): unknown {
  const begun = (Array.isArray(values) ? (values as DatedValue[]) : []).filter(({ effectiveDate }) => new Date(effectiveDate) <= date)
  const latest = begun.reduce<DatedValue | undefined>(
    (last, each) => (last && last.effectiveDate > each.effectiveDate ? last : each),
    undefined,
  )
  return latest?.value ?? null
}

/** Gives each such field the value that `base` has at the date, where it has none of its own yet. */
export function fillTimeVarying(fields: FieldDef[], values: Row, base: Row, date: Date): void {
  const fill = (path: string) => {
    const own = vyxUtility.getObjectValueByKey<DatedValue[]>(values, path) ?? []
    if (lookupTimeVaryingVal(own, date) !== null) return
    const value = lookupTimeVaryingVal(vyxUtility.getObjectValueByKey(base, path), date)
    vyxUtility.setObjectValueByKey(values, path, [{ effectiveDate: date.toISOString(), value }, ...own])
  }
  for (const field of fields) {
    if (field.timeVarying) fill(fieldPath(field))
    if (typeOf(field) !== 'recordset') continue
    const lines = valueOfField<Row[]>(values, field) ?? []
    for (const column of (field.recordDef ?? []).filter(({ timeVarying }) => timeVarying)) {
      lines.forEach((_line, at) => fill(`${fieldPath(field)}[${at}].${column.id}`))
    }
  }
}
