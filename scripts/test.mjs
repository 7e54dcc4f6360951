// All checks, the quick ones side by side, and one line for all of them at the end.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import { ensureBuilt, ensureInstalled, root, run } from './project.mjs'

ensureInstalled()
const reports = mkdtempSync(join(tmpdir(), 'brixholm-'))
let passed = 0
/** Names of tests that failed once and then passed. */
const unsteady = []
/** Each failure with its reason. They are printed last: of a long run, often only the end is kept. */
const failures = []

const checks = {
  'types of the core': () => run('tsc', ['-p', 'tsconfig.core.json']),
  'types of the server': () => run('tsc', ['-p', 'tsconfig.server.json']),
  'types of the app': () => run('vue-tsc', ['-p', 'tsconfig.app.json']),
  style: () => run('biome', ['ci', '--max-diagnostics=50', '.']),
  imports: () => run('node', ['scripts/check-imports.mjs']),
}

await Promise.all(Object.entries(checks).map(([name, check]) => report(name, check)))
await unitTests()
await report('build', ensureBuilt)
await journeys()
rmSync(reports, { recursive: true, force: true })

console.log(`${passed} passed, ${failures.length} failed`)
if (unsteady.length) console.log(`Passed only at the second try:\n${unsteady.map((name) => `  ${name}`).join('\n')}`)
for (const { name, reason } of failures) console.log(`FAILED  ${name}\n${stripVTControlCharacters(reason).slice(0, 3000)}`)
process.exit(failures.length ? 1 : 0)

async function report(name, check) {
  const { code, output } = await check()
  console.log(code === 0 ? `ok      ${name}` : `FAILED  ${name}\n${output}`)
  if (code === 0) passed += 1
  else failures.push({ name, reason: output })
}

/** A file that fails on CI gets a second try in a new process, where nothing is left of the first one. */
async function unitTests() {
  let { code, output, files } = await vitest([])
  const failedFiles = new Set(files.filter(({ status }) => status === 'failed').map(({ name }) => name))
  const failedFirst = files.flatMap(failuresIn)
  if (process.env.CI && code !== 0) {
    // Without a name, as when a process crashed, all of them are run again.
    const steady = failedFiles.size ? files.filter(({ name }) => !failedFiles.has(name)) : []
    const again = await vitest([...failedFiles])
    ;({ code, output } = again)
    files = [...steady, ...again.files]
  }
  const failed = files.flatMap(failuresIn)
  const tests = files.flatMap(({ assertionResults }) => assertionResults)
  count(tests.filter(({ status }) => status === 'passed').length, failed, { code, output, name: 'unit tests' })
  unsteady.push(...failedFirst.map(({ name }) => name).filter((first) => !failed.some(({ name }) => name === first)))
}

async function vitest(names) {
  const file = join(reports, 'unit.json')
  rmSync(file, { force: true })
  const result = await run('vitest', ['run', ...names, '--reporter=dot', '--reporter=json', `--outputFile.json=${file}`], { show: true })
  return { ...result, files: read(file)?.testResults ?? [] }
}

function failuresIn({ name, message, status, assertionResults }) {
  const file = relative(root, name)
  const failed = assertionResults.filter((test) => test.status === 'failed')
  // A file that can't be read, or whose preparations fail, has no test that could tell.
  if (status === 'failed' && !failed.length) return [{ name: file, reason: message }]
  return failed.map(({ fullName, failureMessages }) => ({ name: `${file}: ${fullName}`, reason: failureMessages.join('\n') }))
}

async function journeys() {
  const file = join(reports, 'journeys.json')
  const { code, output } = await run('playwright', ['test', '--reporter=list,json'], {
    show: true,
    env: { PLAYWRIGHT_JSON_OUTPUT_NAME: file },
  })
  const tests = read(file)?.suites.flatMap(journeysIn) ?? []
  const withStatus = (wanted) => tests.filter(({ status }) => status === wanted)
  const passedLate = withStatus('flaky')
  const failed = withStatus('unexpected').map(({ name, results }) => ({ name, reason: results.at(-1)?.error?.message ?? '' }))
  count(withStatus('expected').length + passedLate.length, failed, { code, output, name: 'journeys' })
  unsteady.push(...passedLate.map(({ name }) => name))
}

function journeysIn({ specs = [], suites = [] }) {
  const own = specs.flatMap(({ file, title, tests }) =>
    tests.map((test) => ({ ...test, name: `e2e/${file}: ${title} (${test.projectName})` })),
  )
  return [...own, ...suites.flatMap(journeysIn)]
}

/** A run that ends badly counts as one failure at least, also when it broke off before its first test. */
function count(passedTests, failed, { code, output, name }) {
  passed += passedTests
  failures.push(...(code === 0 || failed.length ? failed : [{ name, reason: output.slice(-3000) }]))
}

function read(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return null
  }
}
