/** Contracts and salaries have no numbers of their own. For whom they are, and from when, tells that a line is in the folder already. */
import { isDeepStrictEqual } from 'node:util'
import { newRecord } from 'core/lib/vyx-doctypes'
import { grouped } from 'core/utils/vyx-utility/grouped'
import type { Db } from 'server/db'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import { isOfFolder, type RecordRow } from 'server/records/tables'
import { Refusal } from 'server/refusal'
import { mergeChanges, readChanges } from 'server/txns/input'
import { cellText } from './cells'
import type { Cells } from './lines'

type Values = Record<string, any>

interface Agreement {
  /** With whom. */
  partner: string
  isSame(one: Values, known: Values): boolean
}

const agreements: Record<string, Agreement | undefined> = {
  contracts: {
    partner: 'customerId',
    isSame: (one, known) =>
      one.contractPeriod?.min === known.contractPeriod?.min &&
      (!one.workOrderNo || !known.workOrderNo || one.workOrderNo === known.workOrderNo) &&
      placesOf(one).some((place) => placesOf(known).some((other) => isDeepStrictEqual(place, other))),
  },
  salarystructure: {
    partner: 'employeeId',
    isSame: (one, known) => ['month', 'year', 'workingHrs'].every((id) => one[id] === known[id]),
  },
}

const placesOf = ({ contractItems }: Values): unknown[] =>
  (contractItems ?? []).map(({ locationCode, designation, shiftCode }: Values) => [locationCode, designation, shiftCode ?? null])

export interface Agreements {
  /** The number of the record that a line means. */
  find(input: Values): number | undefined
  add(input: Values, id: number): void
  /** Two lines that may mean the same one share a key. */
  keysOf(cells: Cells): string[]
}

export async function readAgreements(db: Db, folder: Folder): Promise<Agreements> {
  const agreement = agreements[folder.id]
  if (!agreement) return { find: () => undefined, add: () => {}, keysOf: () => [] }
  const rows = await db.rows<{ id: number; values: Values }>(
    `select id, attributes -> 'customFields' as values from ${folder.table.name}
     where owner_business_id = $1 and deleted_at is null and ${isOfFolder(folder.table, '$2')}`,
    [folder.ownerBusinessId, folder.id],
  )
  const known = grouped(rows, ({ values }) => String(values[agreement.partner]))
  const bare = { id: 0, type: folder.id, createdBy: null, attributes: {} }
  const empty = newRecord(folder.fields, bare, folder.args.env?.timezone) as unknown as RecordRow
  const read = (input: Values) => {
    try {
      const values: Values = mergeChanges(empty, readChanges(folder, folder.fields, structuredClone(input))).attributes.customFields ?? {}
      return { values, partner: String(values[agreement.partner] ?? '') }
    } catch (failure) {
      // What cannot be stored is refused with its row when it is posted.
      if (failure instanceof Refusal) return { values: {}, partner: '' }
      throw failure
    }
  }
  return {
    find(input) {
      const { values, partner } = read(input)
      return partner ? known.get(partner)?.find((each) => agreement.isSame(values, each.values))?.id : undefined
    },
    add(input, id) {
      const { values, partner } = read(input)
      known.set(partner, [...(known.get(partner) ?? []), { id, values }])
    },
    keysOf: (cells) => cells.filter(([field]) => fieldId(field) === agreement.partner).map(([, cell]) => cellText(cell).toLowerCase()),
  }
}
