/** For benches: what somebody else notices while a firm keeps the server busy. */
import { Worker } from 'node:worker_threads'
import type { TestServer } from 'server/http/testing'
import { bench } from 'vitest'

/**
 * Enters the longest wait of another firm during the work, against the whole work. The other one has a thread of its own, so that
 * it asks on time however busy the server is.
 */
export function benchOthers(test: TestServer, work: () => Promise<unknown>, prepare: () => Promise<unknown> = async () => {}) {
  const options = { iterations: 3, warmupIterations: 0, warmupTime: 0, time: 0 }
  /** Only the waits count: the clock of the first entry stands still between them. */
  let waited = 0
  let worked = 0
  bench(
    'the longest wait of another firm',
    async () => {
      await prepare()
      const asking = await askMeanwhile(test)
      await work()
      waited += await asking.end()
    },
    { ...options, now: () => waited },
  )
  bench(
    'the whole work',
    async () => {
      await prepare()
      const begun = process.hrtime.bigint()
      await work()
      worked += Number(process.hrtime.bigint() - begun) / 1e6
    },
    { ...options, now: () => worked },
  )
}

let firms = 0

async function askMeanwhile({ server, signUp }: { server: TestServer['server']; signUp: TestServer['signUp'] }) {
  const { session } = await signUp(`waits${++firms}`)
  const address = server.server.listening ? addressOf(server) : await server.listen({ port: 0, host: '127.0.0.1' })
  const worker = new Worker(asker, { eval: true, workerData: { address, session } })
  await new Promise((ready) => worker.once('message', ready))
  return {
    async end(): Promise<number> {
      const longest = new Promise<number>((answer) => worker.once('message', answer))
      worker.postMessage('end')
      return longest
    },
  }
}

function addressOf({ server }: TestServer['server']): string {
  const address = server.address()
  return `http://127.0.0.1:${typeof address === 'object' && address ? address.port : ''}`
}

const asker = `
  const { parentPort, workerData: { address, session } } = require('node:worker_threads')
  const ask = async () => {
    const begun = performance.now()
    const headers = { 'content-type': 'application/json', 'x-odbsessid': session }
    const answer = await fetch(address + '/txn/list', { method: 'POST', headers, body: '{"filters":{"doctypeId":"partners"}}' })
    if (!answer.ok) throw new Error(await answer.text())
    await answer.text()
    return performance.now() - begun
  }
  let isOver = false
  parentPort.once('message', () => { isOver = true })
  ask().then(async () => {
    parentPort.postMessage('ready')
    let longest = 0
    while (!isOver) {
      longest = Math.max(longest, await ask())
      await new Promise((done) => setTimeout(done, 5))
    }
    parentPort.postMessage(longest)
  })`
