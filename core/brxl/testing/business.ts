/** A business for tests, asked through the library itself. */
import type { DoctypeArgs, FieldDef } from 'core/lib/vyx-doctypes'
import { createDoctypes } from 'core/lib/vyx-doctypes'
import { frozen } from 'core/utils/vyx-utility/frozen'

export const homeBusinessId = 1

type Entries = Record<string, unknown>

/** Settings of business 42, frozen to the bottom: `settings({ folders: { folder: { visits: { ... } } } })`. */
export function settings(entries: Record<string, Record<string, Entries>>) {
  const ofBusiness = (types: Record<string, Entries>) =>
    Object.fromEntries(Object.entries(types).map(([type, entry]) => [type, { 42: entry }]))
  return frozen(Object.fromEntries(Object.entries(entries).map(([application, types]) => [application, ofBusiness(types)])))
}

/** Asks one query: `ask({ bsettings })('visits', 'fields', { selTxn: 'edit' })`. The user is an administrator unless told otherwise. */
export function ask(args: DoctypeArgs = {}) {
  const query = createDoctypes({ homeBusinessId }).queryDoctype({ businessId: 42, env: { groups: ['admin'] }, ...args })
  return <Answer = FieldDef[]>(doctypeId: string, name: string, inputs: Entries = {}) =>
    query<Answer>(
      doctypeId,
      [{ [name]: 1 }],
      Object.entries(inputs).map(([key, value]) => [{ [key]: value }]),
    ) as Answer
}

export const ids = (rows: { id?: string }[]) => rows.map(({ id }) => id)
