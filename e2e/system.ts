import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base } from '@playwright/test'

/** The built server on a free port with a database in memory; codes and messages lie in `outbox`. */
export interface RunningSystem {
  url: string
  outbox: string
  /** With "SIGKILL" it ends as if the machine were switched off. */
  stop(signal?: 'SIGKILL'): Promise<void>
}

/** What the servers of this process complained of since the journey began. */
let complaints = ''

export const test = base.extend<{ baseURL: string }, { system: RunningSystem }>({
  system: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names from the pattern
    async ({}, use) => {
      const system = await startSystem()
      await use(system)
      await system.stop()
    },
    { scope: 'worker', timeout: 300_000 },
  ],
  baseURL: async ({ system }, use, journey) => {
    complaints = ''
    await use(system.url)
    // Many journeys cause faults on purpose, so only those that fail tell of them.
    if (complaints && journey.status !== journey.expectedStatus)
      await journey.attach('server', { body: complaints, contentType: 'text/plain' })
  },
})

export { expect } from '@playwright/test'

export async function startSystem(env: Record<string, string> = {}): Promise<RunningSystem> {
  const outbox = mkdtempSync(join(tmpdir(), 'brixholm-outbox-'))
  const server = spawn(process.execPath, ['dist/server/main.js'], {
    env: { ...process.env, PORT: '0', HOST: '127.0.0.1', DATA_DIR: 'memory', OUTBOX_DIR: outbox, ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  server.stderr.on('data', (text) => {
    complaints += text
  })
  // Playwright ends a process whose server starts too slowly, and nobody would stop that server.
  const kill = () => server.kill('SIGKILL')
  process.once('exit', kill)
  server.once('exit', () => process.off('exit', kill))
  const url = await printedAddress(server)
  return {
    url,
    outbox,
    async stop(signal) {
      const ended = new Promise((resolve) => server.once('exit', resolve))
      server.kill(signal)
      await ended
      rmSync(outbox, { recursive: true, force: true })
    },
  }
}

function printedAddress(server: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    let printed = ''
    server.stdout!.on('data', (text) => {
      printed += text
      const address = /http:\/\/\S+/.exec(printed)
      if (address) resolve(address[0])
    })
    server.once('exit', () => reject(new Error(`The server ended before it was ready: ${printed}${complaints}`)))
  })
}
