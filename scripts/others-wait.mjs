// How long another firm waits while one person does his worst, on a server with the memory of a small machine. Fails after 6 seconds,
// and when the server ends.
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout } from 'node:timers/promises'
import { ensureBuilt, ensureInstalled, fail, root } from './project.mjs'

const longestWait = 6000
const password = 'north-gate-1'
const numbers = (count) => Array.from({ length: count }, (_, at) => at)
const text = (letters) => 'a'.repeat(letters)

/** `guard` is the person, `boss` owns his firm, as anybody does who signs up. */
const deeds = {
  'a filter of 2 MB': ({ guard }) => guard.list('products', `id containedIn [${'1,'.repeat(950_000)}1]`),

  'six searches in long texts': async ({ guard }) => {
    const texts = numbers(200).map((at) => create('inventoryAdjustments', at, { adjustmentType: 'return', resaonToReturn: text(100_000) }))
    for (const at of numbers(20)) await guard.post('/txn/apply', texts.slice(at * 10, at * 10 + 10))
    const words = numbers(90).map((at) => `resaonToReturn contains "${text(450)}b${at}"`)
    await Promise.all(numbers(6).map(() => guard.list('inventoryAdjustments', words.join(' or '))))
  },

  'twelve bodies of 16 MB': ({ guard }) => {
    const body = JSON.stringify([{ txnId: 'view', doctypeId: 'products', id: 1, userInput: { x: Array(5_250_000).fill([]) } }])
    return Promise.all(numbers(12).map(() => guard.post('/txn/apply', body)))
  },

  'a PDF as narrow as a line': async ({ guard }) => {
    const page = '3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 1 500]>> endobj'
    const pdf = `%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj\n${page}
      trailer <</Root 1 0 R>>\n%%EOF`
    const form = new FormData()
    form.append('file', new Blob([pdf]), 'line.pdf')
    const [id] = Object.values(await guard.post('/media/upload', form))
    await guard.get(`/media/thumbnail/${id}`)
  },

  'a report of 200 columns with 20 groupings each': ({ guard }) => {
    const sum = (...more) => ['price', 'purchasePrice', ...more].join(' + ')
    const groups = (...of) => numbers(20).map((group) => sum(group, ...of))
    const column = (part) => (at) => ({ header: `c${at}`, expr: sum(at), agg: true, op: 'sum', groupBy: groups(at, part) })
    const parts = numbers(10).map((part) => ({ dataSource: 'products', projections: { cols: numbers(200).map(column(part)) } }))
    return guard.post('/reports/view', { config: { reportType: 'predefined', config: parts } })
  },

  // They go on for an hour.
  'a hundred batches of people with passwords': async ({ boss }) => {
    const person = (at) => create('employees', at, { employeeName: 'x', password: `secret-${at}` }, `person${at}`)
    for (const batch of numbers(100))
      boss
        .post(
          '/txn/apply',
          numbers(500).map((at) => person(batch * 500 + at)),
        )
        .catch(() => {})
    await setTimeout(10_000)
  },
}

ensureInstalled()
const build = await ensureBuilt()
if (build.code !== 0) fail(build.output)
const folder = mkdtempSync(join(tmpdir(), 'brixholm-others-'))
const server = spawn(process.execPath, ['--max-old-space-size=512', join(root, 'dist', 'server', 'main.js')], {
  env: { ...process.env, PORT: '0', HOST: '127.0.0.1', DATABASE_URL: '', DATA_DIR: folder, OUTBOX_DIR: folder },
  stdio: ['ignore', 'pipe', 'ignore'],
})
process.once('exit', () => {
  server.kill('SIGKILL')
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})
const address = await addressOf(server)
const [boss, other] = [await signUp('busy'), await signUp('patient')]
await boss.post('/txn/apply', create('employees', 1, { employeeName: 'Gopal', groups: ['team', 'guards'], password }, 'gopal'))
const guard = await signIn('busy', 'gopal')

for (const [name, deed] of Object.entries(deeds)) {
  const waited = await longestWaitDuring(deed({ guard, boss })).catch(() => fail(`${name}: the server has ended.`))
  console.log(`${name}: another firm waits up to ${(waited / 1000).toFixed(1)} s`)
  if (waited > longestWait) process.exitCode = 1
}
process.exit()

/** Somebody of another firm looks at a small list again and again, and signs in at the end. */
async function longestWaitDuring(work) {
  let [isDone, longest] = [false, 0]
  work.finally(() => (isDone = true)).catch(() => {})
  while (!isDone) longest = Math.max(longest, await timeOf(() => other.list('leaves')))
  return Math.max(longest, await timeOf(() => signIn('patient', 'boss')))
}

async function timeOf(work) {
  const begun = performance.now()
  await work()
  return performance.now() - begun
}

/** The server prints it when it is ready. What it says later is read as well, or it would wait. */
function addressOf({ stdout }) {
  return new Promise((resolve) => {
    createInterface(stdout).on('line', (line) => {
      const [found] = /http:\/\/\S+:\d+/.exec(line) ?? []
      if (found) resolve(found)
    })
  })
}

function client() {
  let session = ''
  const ask = async (method, path, body) => {
    const type = body instanceof FormData ? {} : { 'content-type': 'application/json' }
    const sent = body instanceof FormData || typeof body === 'string' ? body : JSON.stringify(body)
    const answer = await fetch(address + path, { method, headers: { 'x-odbsessid': session, ...(method === 'POST' && type) }, body: sent })
    session = answer.headers.get('x-odbsessid') ?? session
    return answer.headers.get('content-type')?.includes('json') ? answer.json() : answer.arrayBuffer()
  }
  return {
    post: (path, body) => ask('POST', path, body),
    get: (path) => ask('GET', path),
    list: (doctypeId, brixel) => ask('POST', '/txn/list', { filters: { doctypeId, brixel } }),
  }
}

async function signUp(handle) {
  const owner = client()
  await owner.post('/acceptBusinessProfile', { bname: handle, bxhandle: handle, adminName: 'boss', password })
  await owner.post('/acceptAdminContact', { mobile: '', emailId: '', countryId: 116 })
  return owner
}

async function signIn(bxhandle, employeeName) {
  const person = client()
  await person.post('/dologin', { bxhandle, employeeName, password })
  return person
}

function create(doctypeId, reqId, customFields, name) {
  return { txnId: 'create', id: null, doctypeId, reqId, userInput: { ...(name && { name }), attributes: { customFields } } }
}
