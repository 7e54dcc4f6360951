/** Field definitions of an earlier form, `{ query, data }`, which older businesses may still hold. */
import type { DoctypeArgs, FieldDef, QueryFn } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'

type OldDefinition = {
  /** `[{ selectDef: ... }]` names the type. */
  query: Record<string, unknown>[]
  data: [{ bindings?: Record<string, unknown>; instanceBindings?: Record<string, unknown> }, { $bind?: [string[], unknown[]] }?][]
}

const bindingsOf: Record<string, 'bindings' | 'instanceBindings'> = { reference: 'bindings', instance: 'instanceBindings' }

/** Inputs: `id` of the field, `resource` (its definition in any form), `refType` ("reference" or "instance"). */
export const migrateResource: QueryFn =
  (args) =>
  ({ id, resource, refType }) =>
    migrateDefinition(args, id ?? '', resource as FieldDef | null, refType as string)

/** A definition of today's form comes back as it is. */
export function migrateDefinition(args: DoctypeArgs, fieldId: string, stored: FieldDef | null | undefined, refType = 'instance') {
  if (!stored || !isOld(stored)) return stored ?? undefined
  const type = Object.keys(stored.query[0] ?? {})[0]?.replace('Def', '')
  const definition: FieldDef = vyxUtility.merge({ type }, stored.data[0]?.[0]?.[bindingsOf[refType]])
  if (type === 'select') bindReference(definition, oldReference(args, fieldId))
  if (type === 'recordset') delete definition.recordDef
  return definition
}

/** The reference names a binding for each key, `$bind` gives the values of the bindings. */
function bindReference(definition: FieldDef, reference: OldDefinition | null | undefined) {
  const [settings, bound] = reference?.data?.[0] ?? []
  const [names, values] = bound?.$bind ?? [[], []]
  for (const [key, binding] of Object.entries(settings?.bindings ?? {})) {
    const position = names.indexOf(binding as string)
    if (position >= 0) vyxUtility.merge(definition, { [key]: values[position] })
  }
}

/** References lie by field id alone, without a business. */
function oldReference(args: DoctypeArgs, fieldId: string) {
  return vyxUtility.getObjectValueByKey<OldDefinition>(args.bsettings, ['resources', 'field', fieldId])
}

function isOld(definition: unknown): definition is OldDefinition {
  const { query, data } = definition as Partial<OldDefinition>
  return Array.isArray(query) && Array.isArray(data)
}
