/** Running numbers of a business. A sequence stays locked until its transaction ends, so that a refused save leaves no gap. */
import { readSettings } from 'core/brxl/components/settings'
import type { DoctypeArgs, SequenceDef } from 'core/lib/vyx-doctypes'
import type { Db } from 'server/db'
import { Refusal } from 'server/http/refusal'

/** The last number given. `isOwn` sequences belong to a field and begin on their own. */
export async function lockSequence(db: Db, args: DoctypeArgs, id: string, isOwn: boolean): Promise<number> {
  const read = () =>
    db.rows<{ value: number }>('select value from applications.sequences where owner_business_id = $1 and id = $2 for update', [
      args.businessId,
      id,
    ])
  const [known] = await read()
  if (known) return known.value
  const defined = readSettings<SequenceDef>(args, 'resources', 'sequence')
  if (!isOwn && !Object.hasOwn(defined, id)) throw new Refusal(422, `There is no sequence "${id}".`)
  const start = isOwn ? 0 : (defined[id].value ?? 0)
  await db.rows('insert into applications.sequences (owner_business_id, id, value) values ($1, $2, $3) on conflict do nothing', [
    args.businessId,
    id,
    start,
  ])
  return (await read())[0].value
}

export async function setSequence(db: Db, { businessId }: DoctypeArgs, id: string, value: number) {
  await db.rows('update applications.sequences set value = $3 where owner_business_id = $1 and id = $2', [businessId, id, value])
}

const blocks = [8, 100, 1000, 10_000, 100_000]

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
