/** The memory that the built server takes at most while it makes its first database. Small machines have one gigabyte for everything. */
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { bench, describe } from 'vitest'

if (!existsSync('dist/server/new-database.tar.gz')) throw new Error('Please run `npm start` once: this measures the built server.')

/** Megabytes at the worst moment. */
async function memoryOfFirstStart(): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'first-start-'))
  const tell = `data:text/javascript,process.on('exit', () => console.log('took', process.resourceUsage().maxRSS))`
  const server = spawn(process.execPath, ['--import', tell, 'dist/server/main.js'], {
    env: { ...process.env, PORT: '0', HOST: '127.0.0.1', DATA_DIR: folder },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  let printed = ''
  server.stdout.on('data', (text) => {
    if (!printed.includes('is ready') && `${printed}${text}`.includes('is ready')) server.kill()
    printed += text
  })
  await new Promise((ended) => server.once('close', ended))
  rmSync(folder, { recursive: true })
  return Number(/took (\d+)/.exec(printed)![1]) / 1024
}

describe('memory', () => {
  const options = { iterations: 1, warmupIterations: 0, warmupTime: 0, time: 0 }
  let megabytes = 0
  const now = () => megabytes
  const take = async () => {
    megabytes += await memoryOfFirstStart()
  }
  bench('of a first start', take, { ...options, now })
  bench(
    '500 megabytes',
    () => {
      megabytes += 500
    },
    { ...options, now },
  )
})
