import pg from 'pg'
import { DatabaseAway } from './away'
import { diskIsFull } from './data-folder'
import { type Engine, logWarning, numberParsers, type Session } from './engine'
import { ownPatience, patience } from './patience'

/** A PostgreSQL server, or a cluster that speaks its protocol. */
export async function openPostgres(url: string): Promise<Engine> {
  const pool = new pg.Pool({
    connectionString: url,
    types: { getTypeParser },
    keepAlive: true,
    connectionTimeoutMillis: patience,
    query_timeout: patience,
    // The time zone is that of the embedded engine. A server that hangs in a transaction must not hold its locks for ever.
    onConnect: (client) => client.query("set timezone to 'UTC'; set idle_in_transaction_session_timeout to '60s'"),
  })
  // Without a listener a restart of PostgreSQL would end this process. The pool replaces the lost connection.
  pool.on('error', (failure) => console.error('Lost an idle database connection:', failure.message))

  return {
    async query<Row>(sql: string, values: unknown[]) {
      const client = await pool.connect().catch(explain)
      return inUse(client, () => query<Row>(client, sql, values))
    },
    async transaction(work) {
      const client = await pool.connect().catch(explain)
      return inUse(client, async () => {
        await command(client, 'begin')
        try {
          const result = await work(sessionOf(client))
          await command(client, 'commit')
          return result
        } catch (failure) {
          // On a lost connection the database does it by itself.
          await command(client, 'rollback').catch(() => {})
          throw failure
        }
      })
    },
    close: () => pool.end(),
  }
}

/** Gives the connection back afterwards. The pool drops one that was lost or closed meanwhile. */
async function inUse<Result>(client: pg.PoolClient, work: () => Promise<Result>): Promise<Result> {
  // The statement that was running says so as well.
  const ignoreLoss = () => {}
  client.on('error', ignoreLoss)
  try {
    return await work()
  } finally {
    client.off('error', ignoreLoss)
    client.release()
  }
}

function sessionOf(client: pg.PoolClient): Session {
  return {
    query: (sql, values = []) => query(client, sql, values),
    async script(sql) {
      client.on('notice', logWarning)
      await command(client, sql).finally(() => client.off('notice', logWarning))
    },
  }
}

type Request = pg.QueryConfig & { queryMode?: 'extended'; query_timeout?: number }

async function query<Row>(client: pg.PoolClient, text: string, values: unknown[]): Promise<Row[]> {
  // The extended protocol takes one statement only, with values or without, as the embedded engine does.
  return (await ask(client, { text, values, queryMode: 'extended' })).rows as Row[]
}

const command = (client: pg.PoolClient, text: string) => ask(client, { text })

async function ask(client: pg.PoolClient, request: Request): Promise<pg.QueryResult> {
  try {
    return await client.query({ ...request, query_timeout: ownPatience() } as Request)
  } catch (failure) {
    // An answer that comes too late must not be taken for that of the next statement.
    if (isAway(failure as Error)) client.end().catch(() => {})
    return explain(failure as Error)
  }
}

function explain(failure: Error & { code?: string }): never {
  if (isAway(failure)) throw new DatabaseAway(failure)
  if (failure.code === '53100') throw diskIsFull()
  // A wrong password, or no such database.
  throw /^(28|3D)/.test(failure.code ?? '') ? new Error(`PostgreSQL refuses DATABASE_URL: ${failure.message}.`) : failure
}

/** PostgreSQL's own words for it are states. Other losses have the machine's codes, or only a text of the driver. */
function isAway(failure: Error & { code?: string }): boolean {
  const { code, message } = failure
  if (failure instanceof pg.DatabaseError) return /^(08|57P0|53300|25P03)/.test(code ?? '')
  return code ? /^E(?!RR_)/.test(code) : /^(Connection terminated|Query read timeout|timeout exceeded|Client (has|was) )/.test(message)
}

const getTypeParser: typeof pg.types.getTypeParser = (id: number, format?: 'text' | 'binary') =>
  numberParsers[id] ?? pg.types.getTypeParser(id, format as 'text')
