import { join } from 'node:path'
import { type Config, misspelt, readConfig, summaryOf } from './config'
import { backUp, type DbPlace, openDb, restore } from './db'
import { DatabaseAway } from './db/away'
import { closeFolder } from './db/data-folder'
import { patiently } from './db/patience'
import { createServer } from './http/server'
import { giveMissingDefaults } from './records/missing-defaults'
import { logged } from './refusal'
import { completeFolders } from './settings/complete-folders'
import { addLaterFields, addLaterFolders } from './settings/later-folders'
import { addYears } from './settings/years'
import { createSystem, type System } from './system'
import { startTidying } from './tidying'

/** Starts the server, or says in one sentence why it cannot start. */
async function main(config: Config) {
  const db = await openDb(placeOf(config))
  const system = createSystem(config, db)
  await patiently(() => completeSettings(system))
  const server = await createServer(system)
  const endTidying = startTidying(system)
  const stop = async () => {
    await server.close()
    await endTidying()
    await db.close()
    process.exit(0)
  }
  process.once('SIGINT', stop).once('SIGTERM', stop)
  try {
    await server.listen({ port: config.port, host: config.host })
  } catch (error) {
    await db.close()
    throw (error as NodeJS.ErrnoException).code === 'EADDRINUSE'
      ? new Error(`Port ${config.port} is taken. Choose another one with PORT=...`)
      : new Error(`The server cannot listen as HOST and PORT say: ${(error as Error).message}`)
  }
  const address = server.server.address()
  const port = typeof address === 'object' && address ? address.port : config.port
  console.log(`Brixholm is ready: http://${config.host === '0.0.0.0' ? 'localhost' : config.host}:${port}`)
  console.log(summaryOf(config))
}

/** What firms got by an earlier version lacks what came since. */
async function completeSettings(system: System) {
  await addYears(system.db)
  await addLaterFolders(system)
  await addLaterFields(system)
  await completeFolders(system.db)
  await giveMissingDefaults(system)
}

function placeOf({ databaseUrl, dataDir }: Config): DbPlace {
  if (dataDir !== 'memory') closeFolder(dataDir)
  if (databaseUrl) return { url: databaseUrl }
  return dataDir === 'memory' ? 'memory' : { folder: dataDir }
}

/** `backup FILE` and `restore FILE` in place of the server. */
async function transfer(config: Config, command: string, file: string | undefined) {
  const work = { backup: backUp, restore }[command]
  if (!work || !file) throw new Error('Use "backup FILE" or "restore FILE", or nothing to start the server.')
  const count = await work(placeOf(config), file, join(config.dataDir, 'files'))
  console.log(`${count} rows were ${command === 'backup' ? 'saved to' : 'restored from'} ${file}.`)
}

async function run([command, file]: string[]) {
  for (const [name, meant] of misspelt(process.env)) console.warn(`${name} is no setting. Do you mean ${meant}?`)
  const config = readConfig(process.env)
  await (command ? transfer(config, command, file) : main(config))
}

run(process.argv.slice(2)).catch((error: Error) => {
  console.error(error instanceof DatabaseAway ? logged(error) : error.message)
  process.exit(1)
})
