import pg from 'pg'
import { type Engine, logWarning, numberParsers, type Session } from './engine'

/** A PostgreSQL server, or a cluster that speaks its protocol. */
export async function openPostgres(url: string): Promise<Engine> {
  const pool = new pg.Pool({
    connectionString: url,
    types: { getTypeParser },
    keepAlive: true,
    // The time zone is that of the embedded engine. A server that hangs in a transaction must not hold its locks for ever.
    onConnect: (client) => client.query("set timezone to 'UTC'; set idle_in_transaction_session_timeout to '60s'"),
  })
  // Without a listener a restart of PostgreSQL would end this process. The pool replaces the lost connection.
  pool.on('error', (failure) => console.error('Lost an idle database connection:', failure.message))

  return {
    query: (sql, values) => query(pool, sql, values),
    async transaction(work) {
      const client = await pool.connect()
      let lost: Error | undefined
      const noteLoss = (failure: Error) => {
        lost = failure
      }
      client.on('error', noteLoss)
      try {
        await client.query('begin')
        const result = await work(sessionOf(client))
        await client.query('commit')
        return result
      } catch (failure) {
        await client.query('rollback').catch(noteLoss)
        throw failure
      } finally {
        client.off('error', noteLoss)
        client.release(lost)
      }
    },
    close: () => pool.end(),
  }
}

function sessionOf(client: pg.PoolClient): Session {
  return {
    query: (sql, values = []) => query(client, sql, values),
    async script(sql) {
      client.on('notice', logWarning)
      await client.query(sql).finally(() => client.off('notice', logWarning))
    },
  }
}

async function query<Row>(on: pg.Pool | pg.PoolClient, text: string, values: unknown[]): Promise<Row[]> {
  // The extended protocol takes one statement only, with values or without, as the embedded engine does.
  const request: pg.QueryConfig & { queryMode: 'extended' } = { text, values, queryMode: 'extended' }
  return (await on.query(request)).rows as Row[]
}

const getTypeParser: typeof pg.types.getTypeParser = (id: number, format?: 'text' | 'binary') =>
  numberParsers[id] ?? pg.types.getTypeParser(id, format as 'text')
