import { readSettings } from 'core/brxl/components/settings'
import type { DoctypeArgs, SequenceDef } from 'core/lib/vyx-doctypes'
import type { Connection } from 'server/records/records'
import { Refusal } from 'server/refusal'

/**
 * The running numbers of a business during a transaction. A sequence that was read stays locked until the transaction ends, so
 * that a refused save leaves no gap. What was given is written once, at the end.
 */
export interface Sequences {
  /** The last number given. A sequence of a field itself, named "folder.field", begins on its own. */
  last(id: string): Promise<number>
  set(id: string, value: number): void
  write(): Promise<void>
  /** Remembers the numbers; the answer goes back to them. */
  mark(): () => void
}

export function createSequences(args: DoctypeArgs, connection: Connection): Sequences {
  let given = new Map<string, number>()
  const changed = new Set<string>()

  return {
    async last(id) {
      const value = given.get(id) ?? (await lock(id)) ?? (await begin(id))
      given.set(id, value)
      return value
    },
    set(id, value) {
      given.set(id, value)
      changed.add(id)
    },
    async write() {
      for (const id of changed) {
        await connection.db.rows('update applications.sequences set value = $3 where owner_business_id = $1 and id = $2', [
          args.businessId,
          id,
          given.get(id),
        ])
      }
      changed.clear()
    },
    mark() {
      const before = new Map(given)
      // A sequence that was first read meanwhile is read again: its lock is gone.
      return () => {
        given = before
      }
    },
  }

  async function lock(id: string): Promise<number | undefined> {
    const sql = 'select value from applications.sequences where owner_business_id = $1 and id = $2 for update'
    const [row] = await connection.db.rows<{ value: number }>(sql, [args.businessId, id])
    return row?.value
  }

  async function begin(id: string): Promise<number> {
    const defined = readSettings<SequenceDef>(args, 'resources', 'sequence')
    if (!id.includes('.') && !Object.hasOwn(defined, id)) throw new Refusal(422, `There is no sequence "${id}".`)
    await connection.db.rows(
      'insert into applications.sequences (owner_business_id, id, value) values ($1, $2, $3) on conflict do nothing',
      [args.businessId, id, Object.hasOwn(defined, id) ? (defined[id].value ?? 0) : 0],
    )
    return (await lock(id))!
  }
}

const blocks = [1, 50, 1000, 10_000, 100_000]

/** The first number after `last` that holds. Many are tested at once, because an imported range may have thousands of used ones. */
export async function nextFreeNumber(last: number, firstThatHolds: (numbers: number[]) => Promise<number | undefined>): Promise<number> {
  let first = last + 1
  for (const size of blocks) {
    const found = await firstThatHolds(Array.from({ length: size }, (_, index) => first + index))
    if (found !== undefined) return found
    first += size
  }
  throw new Refusal(422, `There is no free number after ${last}.`)
}
