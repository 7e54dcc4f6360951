import type { Db } from 'server/db'
import { nameQueries } from 'server/records/running-queries'
import { Refusal } from 'server/refusal'
import type { PartReader } from './part-reader'

const queryCancelled = '57014'

/** A short transaction on the clock of the business. A definition that can be read may still ask for what stored values do not allow. */
export async function computing<Result>(
  reader: PartReader,
  queryName: string,
  db: Db,
  timezone: string,
  work: (db: Db) => Promise<Result>,
): Promise<Result> {
  const named = async (transaction: Db) => {
    await nameQueries(transaction, queryName)
    return work(transaction)
  }
  try {
    return await db.transaction(named, { timezone })
  } catch (failure) {
    const { code = '', message } = failure as Error & { code?: string }
    if (code === queryCancelled) throw new Refusal(422, /timeout/.test(message) ? tooSlow : 'This report was stopped.')
    if (!/^(22|42|54)/.test(code)) throw failure
    console.warn('A report cannot be computed:', message)
    const column = await reader.faultyColumn(db, timezone)
    throw new Refusal(422, `This report cannot be computed.${column === undefined ? '' : ` Please look at "${column}".`}`)
  }
}

const tooSlow = 'This report takes too long. Please narrow its filter.'
