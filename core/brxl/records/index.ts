/**
 * Types of the records that the delivered folders hold: `RecordOf<'contracts'>` as one reads it, `FieldsOf<'contracts'>` as one
 * hands it to a creation. A field that a firm added itself is known to no code; whoever works on any field reads the values as
 * `Record<string, unknown>`.
 */
import type { FolderFields, OwnValues } from './folder-fields'

export type { Options } from './folder-fields'

export type FolderId = keyof FolderFields

/** A record with those that it picked. Picked ones hold theirs in turn; those behind them have an id and a name only. */
export type RecordOf<Id extends FolderId> = (Id extends keyof OwnValues ? ReadValues<OwnValues[Id]> : unknown) & {
  id: IdOf<Id>
  type?: string
  name?: string | null
  txnDate?: string | null
  creationDate?: string
  lastModified?: string
  createdBy?: RecordOf<'employees'>[]
  createdByUserName?: string
  ownerBusinessId?: number
  attributes: { customFields: ValuesOf<Id>; [key: string]: unknown }
}

/** What a record holds in `attributes.customFields`. */
export type ValuesOf<Id extends FolderId> = ReadValues<FolderFields[Id]>

/** One line of a list: `LineOf<'contracts', 'contractItems'>`. */
export type LineOf<Id extends FolderId, List extends keyof ValuesOf<Id>> =
  NonNullable<ValuesOf<Id>[List]> extends (infer Line)[] ? Line : never

/** The fields by their ids. A null empties one. */
export type FieldsOf<Id extends FolderId> = GivenValues<FolderFields[Id]> &
  (Id extends keyof OwnValues ? GivenValues<OwnValues[Id]> : unknown) & { name?: string | null; txnDate?: string | Date | null }

/** Groups and devices are named by the firm, everything else is numbered. */
type IdOf<Id extends FolderId> = Id extends 'groups' | 'devices' ? string : number

/** What a record holds of a field, and what may be stored there. */
interface Value<Read, Given = Read> {
  read: Read
  given: Given
}
type Values = Record<string, Value<unknown>>

/** Nothing was entered where a value is missing. */
type ReadValues<Fields extends Values> = { [Id in keyof Fields]?: Fields[Id]['read'] }
type GivenValues<Fields extends Values> = { [Id in keyof Fields]?: Fields[Id]['given'] | null }

/** A chosen option. Those that a rule makes have a name in place of a label. */
export type Option<Id = string> = { id: Id; label?: string; name?: string }

// What the fields of `folder-fields.ts` are made of

export type Text = Value<string>
export type Amount = Value<number>
export type Switch = Value<boolean>
/** Never read. The server hands on hashed ones. */
export type Password = Value<undefined, string | { hash: string }>
/** The start of a day of the business. */
export type Day = Value<string, string | Date>
export type Period = Value<{ min?: string | null; max?: string | null }, { min?: string | Date | null; max?: string | Date | null }>
export type Span = Value<{ min?: number | null; max?: number | null }>
export type Choice<Id> = Value<Option<Id>, Id | { id: Id }>
export type Choices<Id> = Value<Id[]>
/** Of a choice that is stored and read as its id. */
export type OneOf<Id> = Value<Id>
export type Picked<Id extends FolderId> = Value<RecordOf<Id>[], PickedId<Id> | PickedId<Id>[]>
type PickedId<Id extends FolderId> = IdOf<Id> | { id: IdOf<Id> }
export type Lines<Columns extends Values> = Value<ReadValues<Columns>[], GivenValues<Columns>[]>
/** Numbers of uploaded files. */
export type Files = Value<number[]>
export type Position = Value<{ latitude: number; longitude: number; time?: string }>
export type Marks = Value<{ type?: string; features: unknown[] }>
/** Computed or carried along, in a form that no field declares. */
export type Undeclared = Value<unknown>
export type NoFields = Record<never, never>
