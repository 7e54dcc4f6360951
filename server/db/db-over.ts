import { AsyncLocalStorage } from 'node:async_hooks'
import type { Engine, Session } from './engine'
import type { Db } from './index'
import { zoneSetting } from './zone-setting'

/** A transaction, or a savepoint inside one. */
interface Level {
  session: Session
  parent?: Level
  open: boolean
  inTurn: <Result>(work: () => Promise<Result>) => Promise<Result>
  failure?: unknown
}

/**
 * The interface over an engine. It knows in which transaction the caller runs, so that a statement sent past that
 * transaction is an error at once, where one engine would wait for ever and the other would work outside of it.
 */
export function dbOver(engine: Engine): Db {
  const running = new AsyncLocalStorage<Level>()

  return {
    async rows(sql, values = []) {
      refuseOutsider()
      return engine.query(sql, values)
    },
    async transaction(work, options) {
      refuseOutsider()
      return engine.transaction(async (session) => {
        if (options?.timezone) await setClock(session, zoneSetting(options.timezone))
        return runLevel({ session, open: true, inTurn: oneAfterAnother() }, work)
      })
    },
    close: () => engine.close(),
  }

  function dbOf(level: Level): Db {
    return {
      async rows<Row>(sql: string, values: unknown[] = []) {
        refuseOutsider(level)
        return level.inTurn(() => level.session.query<Row>(sql, values).catch((failure) => spoil(level, failure)))
      },
      async transaction(work, options) {
        refuseOutsider(level)
        return level.inTurn(() => savepoint(level, work, options?.timezone))
      },
      async close() {
        throw new Error('A transaction cannot close the database')
      },
    }
  }

  async function runLevel<Result>(level: Level, work: (db: Db) => Promise<Result>): Promise<Result> {
    const result = await running.run(level, async () => work(dbOf(level))).finally(() => finish(level))
    // PostgreSQL answers the commit of a spoiled transaction with a silent rollback.
    if ('failure' in level) throw level.failure
    return result
  }

  async function savepoint<Result>(parent: Level, work: (db: Db) => Promise<Result>, timezone?: string): Promise<Result> {
    const { session } = parent
    const outerZone = timezone && (await currentZone(session))
    await session.query('savepoint level')
    try {
      if (timezone) await setClock(session, zoneSetting(timezone))
      const result = await runLevel({ session, parent, open: true, inTurn: oneAfterAnother() }, work)
      if (outerZone) await setClock(session, outerZone)
      await session.query('release savepoint level')
      return result
    } catch (failure) {
      await session.query('rollback to savepoint level')
      await session.query('release savepoint level')
      throw failure
    }
  }

  /** Only the innermost open transaction of the caller may be used. */
  function refuseOutsider(level?: Level) {
    if (level && !level.open) throw new Error('This transaction has already ended')
    let innermost = running.getStore()
    while (innermost && !innermost.open) innermost = innermost.parent
    if (innermost && innermost !== level) throw new Error('Inside a transaction use only the db that it hands you')
  }
}

/** Statements that were started but not awaited belong to the transaction too. */
async function finish(level: Level) {
  level.open = false
  await level.inTurn(async () => {})
}

function spoil(level: Level, failure: unknown): never {
  if (!('failure' in level)) level.failure = failure
  throw failure
}

/** A connection does one thing at a time, and a statement must not slip into a savepoint that runs beside it. */
function oneAfterAnother(): Level['inTurn'] {
  let last: Promise<unknown> = Promise.resolve()
  return (work) => {
    const mine = last.then(work)
    last = mine.catch(() => {})
    return mine
  }
}

async function setClock(session: Session, zone: string) {
  await session.query("select set_config('TimeZone', $1, true)", [zone])
}

async function currentZone(session: Session): Promise<string> {
  const [row] = await session.query<{ zone: string }>("select current_setting('TimeZone') as zone")
  return row.zone
}
