import { existsSync, fsyncSync, mkdirSync, openAsBlob } from 'node:fs'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { PGlite, type PGliteOptions } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'
import { reasonOf, refuseWhenFull, refuseWithoutRoom } from './data-folder'
import { type Engine, logWarning, numberParsers } from './engine'
import { lockFolder } from './folder-lock'
import { keepHouse } from './housekeeping'
import { takeTurns } from './turns'

interface EmbeddedOptions {
  /** The data folder. Without one nothing is kept. */
  folder?: string
  /** A copy of another embedded database to begin with. */
  copyOf?: Blob
}

/** PostgreSQL inside this process. It has one connection, so transactions wait for each other, and those of busy people for all others. */
export async function openEmbedded({ folder, copyOf }: EmbeddedOptions): Promise<Engine & { copy(): Promise<Blob> }> {
  const unlock = folder && lockFolder(folder)
  const loadDataDir = copyOf ?? (await newDatabase(folder))
  const pglite = await PGlite.create({ ...(folder ? durable(folder) : {}), loadDataDir, parsers: numberParsers }).catch(async (failure) => {
    if (unlock) unlock()
    throw folder ? await reasonOf(failure, folder) : failure
  })
  const endHousekeeping = keepHouse(pglite, () => folder && refuseWithoutRoom(folder, 'records'))
  const queryOn =
    (on: Pick<PGlite, 'query'>) =>
    async <Row>(sql: string, values?: unknown[]) => {
      if (folder) refuseWhenFull(folder, sql)
      return (await on.query<Row>(sql, values)).rows
    }
  const inTurn = takeTurns()
  return {
    query: (sql, values) => inTurn(() => queryOn(pglite)(sql, values)),
    async transaction(work) {
      // The engine answers without ever letting the server look for other requests.
      await setImmediate()
      return inTurn(() =>
        pglite
          .transaction((transaction) =>
            work({
              query: queryOn(transaction),
              async script(sql) {
                await transaction.exec(sql, { onNotice: logWarning })
              },
            }),
          )
          .catch(async (failure) => {
            if (leftOpen.includes(failure?.code)) await pglite.exec('rollback')
            throw failure
          }),
      )
    },
    async close() {
      await endHousekeeping()
      await pglite.close()
      if (unlock) unlock()
    },
    copy: () => pglite.dumpDataDir('none'),
  }
}

/**
 * A statement or document with thousands of levels overflows the engine's stack. It then forgets to end the transaction, and
 * would refuse everybody's from then on.
 */
const leftOpen = ['24000', '25P02', '26000']

/** What the build has put beside the server. Without it the engine makes a new database by itself, which takes twice the memory. */
async function newDatabase(folder?: string): Promise<Blob | undefined> {
  const file = join(import.meta.dirname, 'new-database.tar.gz')
  const isThere = folder && existsSync(join(folder, 'database', 'PG_VERSION'))
  return isThere || !existsSync(file) ? undefined : openAsBlob(file, { type: 'application/x-gzip' })
}

/** The embedded engine leaves out fsync by itself. With it an acknowledged commit survives a power cut. */
function durable(folder: string): PGliteOptions {
  const place = join(folder, 'database')
  mkdirSync(place, { recursive: true })
  return {
    fs: new DurableFolder(place),
    startParams: [...PGlite.defaultStartParams.filter((param) => param !== '-F'), '-c', 'wal_sync_method=fsync'],
  }
}

class DurableFolder extends NodeFS {
  override async init(...args: Parameters<NodeFS['init']>) {
    const started = await super.init(...args)
    started.emscriptenOpts.preRun?.push((runtime) => {
      const { NODEFS } = runtime as unknown as { NODEFS: { stream_ops: { fsync?: (file: { nfd: number }) => number } } }
      NODEFS.stream_ops.fsync = (file) => {
        fsyncSync(file.nfd)
        return 0
      }
    })
    return started
  }
}
