import { mkdirSync } from 'node:fs'
import { type Config, readConfig } from './config'
import { openDb } from './db'
import { createServer } from './http/server'
import { giveMissingDefaults } from './records/missing-defaults'
import { completeFields } from './settings/complete-fields'
import { addYears } from './settings/years'
import { createSystem } from './system'
import { startTidying } from './tidying'

/** Starts the server, or says in one sentence why it cannot start. */
async function main() {
  const config = readConfig(process.env)
  const db = await openDb(placeOf(config))
  const system = createSystem(config, db)
  await addYears(db)
  await completeFields(db)
  await giveMissingDefaults(system)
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
      : error
  }
  const address = server.server.address()
  const port = typeof address === 'object' && address ? address.port : config.port
  console.log(`Brixholm is ready: http://${config.host === '0.0.0.0' ? 'localhost' : config.host}:${port}`)
}

function placeOf({ databaseUrl, dataDir }: Config): Parameters<typeof openDb>[0] {
  if (databaseUrl) return { url: databaseUrl }
  if (dataDir === 'memory') return 'memory'
  mkdirSync(dataDir, { recursive: true })
  return { folder: dataDir }
}

main().catch((error: Error) => {
  console.error(error.message)
  process.exit(1)
})
