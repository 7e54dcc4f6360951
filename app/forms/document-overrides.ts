/**
 * Values of a picked document that differ for one record alone. They stand in that record under `attributes.overrides`, each
 * under the place of the document and its id: "attributes.customFields.contractId[0]:12". The place of a document that is
 * picked inside a picked one leads through both.
 */
import { withPickedIds } from 'app/data/picked-ids'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { RecordForm, Row } from './record-form'
import { differences, overridesPath } from './sent-values'

type Overrides = Record<string, Row | null>

/** Where a document is picked: the form that holds it, and its place there. */
interface OverridePoint {
  form: RecordForm
  place: string
  /** Overrides that the document itself brings along. */
  inherited: Overrides
}

/** The point at which a form was opened that shows a picked document. */
const openedAt = new WeakMap<RecordForm, OverridePoint>()

export const overridesOf = (record: unknown) => vyxUtility.getObjectValueByKey<Overrides>(record, overridesPath) ?? {}

/** "overridden" once the record holds values of its own, "overridable" where it could. */
export function overrideState(
  form: RecordForm,
  { overrideFields }: FieldDef,
  path: string,
  position: number,
): 'none' | 'overridable' | 'overridden' {
  const overrides = form.value<Overrides>(overridesPath) ?? {}
  const isOverridden = Object.entries(overrides).some(([key, value]) => key.startsWith(`${path}[${position}]`) && value !== null)
  return isOverridden ? 'overridden' : allowsSome(overrideFields) ? 'overridable' : 'none'
}

function allowsSome(allowed: unknown): boolean {
  return allowed === true || (vyxUtility.isObject(allowed) && Object.values(allowed).some(allowsSome))
}

interface OpenedDocument {
  /** The document with what it inherits: differences count from here. */
  base: Row
  /** The same with the values that differ for the record. */
  values: Row
  point: OverridePoint
}

/** The picked document as the record sees it. */
export function openDocument(form: RecordForm, path: string, position: number): OpenedDocument {
  const place = `${path}[${position}]`
  const document = vyxUtility.getObjectValueByKey<Row>(form.record, place)!
  const outer = openedAt.get(form)
  const key = keyOf(place, document)
  const base = vyxUtility.clone(document)
  vyxUtility.merge(base, vyxUtility.clone(outer?.inherited[key]))
  const inherited = overridesOf(document)
  const handedDown = Object.entries(overridesOf(form.record)).flatMap(([each, value]) =>
    each.startsWith(`${place}.`) ? [[each.slice(place.length + 1), value]] : [],
  )
  vyxUtility.setObjectValueByKey(base, 'attributes.overrides', {
    ...vyxUtility.clone(inherited),
    ...vyxUtility.clone(Object.fromEntries(handedDown)),
  })
  const values = vyxUtility.clone(base)
  vyxUtility.merge(values, vyxUtility.clone(overridesOf(form.record)[key]))
  return { base, values, point: { form, place, inherited } }
}

/** To be told of the form that shows the document, before one that is picked inside it can be opened. */
export const noteOpenedAt = (form: RecordForm, point: OverridePoint) => void openedAt.set(form, point)

/** Stores the differences, and nothing else, in the record and in all records around it. */
export function storeOverride(fields: FieldDef[], { base, point }: OpenedDocument, values: Row): void {
  const changes = changedParts(fields, base, values)
  for (
    let at: OverridePoint | undefined = point, place = point.place;
    at;
    at = openedAt.get(at.form), place = at ? `${at.place}.${place}` : place
  ) {
    const key = keyOf(place, base)
    const overrides = overridesOf(at.form.record)
    if (changes || overrides[key]) at.form.write(overridesPath, { ...overrides, [key]: changes ?? null })
  }
}

const keyOf = (place: string, { id }: Row) => `${place}:${id}`

/** The values that differ, as a record of the document's shape. */
function changedParts(fields: FieldDef[], base: Row, values: Row): Row | undefined {
  const [before, now] = [base, values].map((record) => vyxUtility.deleteObjectByPath(withPickedIds(fields, record), overridesPath))
  return differences(now, before, () => true) as Row | undefined
}

/** Overrides move with the lines of their list when the line at `index` is taken out; its own go. */
export function overridesWithoutLine(overrides: Overrides, listPath: string, index: number): Overrides {
  const start = `${listPath}[`
  return Object.fromEntries(
    Object.entries(overrides).flatMap(([key, value]): [string, Row | null][] => {
      const line = key.startsWith(start) ? Number.parseInt(key.slice(start.length), 10) : -1
      if (line < index) return [[key, value]]
      return line === index ? [] : [[`${start}${line - 1}${key.slice(key.indexOf(']', start.length))}`, value]]
    }),
  )
}
