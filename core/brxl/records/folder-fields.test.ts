/*
 * Builds the TypeScript source of the folder types from the declared fields and compares it with
 * folder-fields.ts, so a changed folder fails the run until the types are written anew. Each
 * folder goes through `typesOf`, which asks `typeByField` for the type of a field; a recordset
 * calls `typesOf` again for its columns. On the way `listOf` gathers the named option lists in the
 * shared `lists`, so these can be printed only after the folders are through. A second test holds
 * the resulting types to refusing wrong names.
 */
import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { createDoctypes, type FieldDef, undeclaredValues } from 'core/lib/vyx-doctypes'
import { fieldPath, type StoredFieldType } from 'core/utils/vyx-utility/records'
import { expect, it } from 'vitest'
import type { FieldsOf, RecordOf } from '.'

const command = 'npx vitest run --project utc core/brxl/records --update'

const library = createDoctypes()
const args = newBusinessArgs()

/** Every record has these. */
const ofAllRecords = ['id', 'type', 'name', 'txnDate', 'createdBy']
/** Lists of options by their names. */
const lists: Record<string, string> = {}
/** These get longer with each year. */
const growing = ['year', 'arrearYear']

type Written = (field: FieldDef, place: string) => string | null

/** Null for a field that holds no value. */
const typeByField: Record<StoredFieldType | 'radio' | 'hidden' | 'label', Written> = {
  text: () => 'Text',
  textarea: () => 'Text',
  tel: () => 'Text',
  hidden: () => 'Undeclared',
  // The groups of a contact.
  label: () => 'Choices<string>',
  password: () => 'Password',
  number: () => 'Amount',
  switch: () => 'Switch',
  date: () => 'Day',
  range: ({ rangeType }) => (rangeType === 'number' ? 'Span' : 'Period'),
  select: ({ source, datasource, allowMultiple }) => {
    // Options fetched from a /common/ address are identified by number, so `mobileCountryId`
    // becomes `Choice<number>`. Other selects get a named list where one is declared, or else
    // `string`.
    const ids = source?.url?.startsWith('/common/') ? 'number' : listOf(datasource, source?.data)
    return `${allowMultiple ? 'Choices' : 'Choice'}<${ids}>`
  },
  radio: ({ data }) => `OneOf<${unionOf(data)}>`,
  docpicker: ({ doctypeId, source }) => `Picked<'${doctypeId || source?.doctypeId}'>`,
  recordset: ({ recordDef }, place) => `Lines<${typesOf(recordDef ?? [], `${place}[]`)}>`,
  media: () => 'Files',
  location: () => 'Position',
  'map-marker': () => 'Marks',
  categories: () => 'Choices<string>',
  link: () => null,
  mapRoute: () => null,
}

function listOf(name: unknown, options: unknown): string {
  // Without both a name and an array of options there is nothing to list. The growing lists also
  // stay `string`, or the snapshot would fail as soon as another year is added.
  if (typeof name !== 'string' || !Array.isArray(options) || growing.includes(name)) return 'string'
  lists[name] = unionOf(options)
  return `Options['${name}']`
}

function unionOf(options: unknown): string {
  const ids = (options as { id?: unknown; value?: unknown }[]).map(({ id, value }) => id ?? value)
  return ids.map((id) => (typeof id === 'string' ? `'${id}'` : String(id))).join(' | ')
}

/** `place` names the folder and the list whose fields these are: "contracts.contractItems[]". */
function typesOf(fields: FieldDef[], place: string): string {
  const [folder, ...lists] = place.split('.')
  const undeclared = (undeclaredValues[folder] ?? []).flatMap((path) => {
    // For "contracts.contractItems[]" this gives "attributes.customFields.contractItems[].", and
    // what follows must be a plain id, since deeper paths belong to a nested list. Own values pass
    // a place such as "addressbook.", whose empty second part makes two dots in a row, so ordinary
    // custom paths do not match there.
    const within = ['attributes.customFields', ...lists, ''].join('.')
    const id = path.startsWith(within) ? path.slice(within.length) : '.'
    return /[.[]/.test(id) ? [] : [[id === '*' ? '[id: string]' : id, 'Undeclared']]
  })
  const declared = fields.map((field) => [field.id, typeByField[field.type as StoredFieldType](field, `${place}.${field.id}`)])
  // Later entries win: a declared type replaces `Undeclared` under the same id but keeps its
  // earlier position. Null types drop out here.
  const types = Object.entries(Object.fromEntries([...undeclared, ...declared])).filter(([, type]) => type)
  const lines = types.map(([id, type]) => `${/^[\w$]+$|^\[/.test(id) ? id : `'${id}'`}: ${type}`)
  return lines.length ? `{\n${lines.join('\n').replace(/^/gm, '  ')}\n}` : 'NoFields'
}

function written(): string {
  const ids = Object.keys(library.getBsettings(args)('folders', 'folder') ?? {})
  const folders = ids.map((id) => {
    const fields = library.queryDoctype(args)<FieldDef[]>(id, [{ fields: 1 }], [{ selTxn: 'view' }]) ?? []
    const isCustom = (field: FieldDef) => fieldPath(field).startsWith('attributes.customFields.')
    return {
      id,
      custom: fields.filter(isCustom),
      own: fields.filter((field) => !isCustom(field) && !ofAllRecords.includes(field.id ?? '')),
    }
  })
  const block = (lines: string[]) => `{\n${lines.join('\n').replace(/^/gm, '  ')}\n}\n`
  // The order of the three parts matters: writing the first two fills `lists`, which the third
  // prints.
  const types = `export type FolderFields = ${block(folders.map(({ id, custom }) => `${id}: ${typesOf(custom, id)}`))}
/** Values that some kinds of folders hold beside their fields. */
export type OwnValues = ${block(folders.filter(({ own }) => own.length).map(({ id, own }) => `${id}: ${typesOf(own, `${id}.`)}`))}
/** The ids of options by the name of their list. */
export type Options = ${block(Object.entries(lists).map(([name, union]) => `${name}: ${union}`))}`
  // Collects the capitalised names after a colon and a space. Option ids do not match, because a
  // quote stands before them.
  const used = [...new Set(types.match(/(?<=[:<] )[A-Z]\w+/g))].filter((name) => name !== 'Options').sort()
  return `// biome-ignore-all format: written by a program
/** The fields of the delivered folders. Not to be changed by hand: \`${command}\` writes them anew. */
import type { ${used.join(', ')} } from '.'

${types}`
}

it('the types are those of the folders', async () => {
  await expect(written(), `A folder has changed. Write its types anew: ${command}`).toMatchFileSnapshot('folder-fields.ts')
})

it('the compiler refuses names that no folder has', () => {
  const contract: RecordOf<'contracts'> = {
    id: 7,
    attributes: { customFields: { customerId: [{ id: 3, attributes: { customFields: { email: 'a@b.c' } } }] } },
  }
  const { customFields } = contract.attributes
  const own: Record<string, unknown> = customFields
  const created: FieldsOf<'contracts'> = { customerId: 3, payrollDaysPolicy: 'daysOfMonth', contractItems: [{ designation: { id: 4 } }] }
  expect(customFields.customerId?.[0].attributes.customFields.email).toBe(own.customerId && 'a@b.c')
  expect([
    // @ts-expect-error no field
    customFields.customerIdd,
    // @ts-expect-error no column of a list behind two pickers
    customFields.customerId?.[0].createdBy?.[0].attributes.customFields.weeklyRestPolicyItems?.[0].policy,
    // @ts-expect-error no option
    customFields.payrollDaysPolicy?.id === 'daysOfMonht' || undefined,
    // @ts-expect-error no column in what is handed to a creation
    (created.contractItems = [{ quantity: 1 }]) && undefined,
  ]).toEqual([undefined, undefined, undefined, undefined])
})
