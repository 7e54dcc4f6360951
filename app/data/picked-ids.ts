import type { FieldDef } from 'core/lib/vyx-doctypes'
import { normalizeReferencedRows } from 'core/utils/vyx-utility/field-helpers'
import { clone } from 'core/utils/vyx-utility/objects'

/** A copy of a record, or of filter values, in which picked records and options are their ids, the way it is sent. */
export function withPickedIds<Values extends object>(fields: FieldDef[], values: Values): Values {
  const plain = clone(values)
  // The core writes paths into the definitions it is given; those on screen are not to be touched.
  const definitions = fields.map((field) => ({ ...field }))
  normalizeReferencedRows(definitions, plain)
  return plain
}
