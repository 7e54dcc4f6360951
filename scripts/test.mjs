// All checks, the quick ones side by side, and one line for all of them at the end.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { ensureBuilt, ensureInstalled, root, run } from './project.mjs'

ensureInstalled()
const reports = mkdtempSync(join(tmpdir(), 'brixholm-'))
const total = { passed: 0, failed: 0 }
/** Names of tests that failed once and then passed. */
const unsteady = []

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

console.log(`${total.passed} passed, ${total.failed} failed`)
if (unsteady.length) console.log(`Passed only at the second try:\n${unsteady.map((name) => `  ${name}`).join('\n')}`)
process.exit(total.failed ? 1 : 0)

async function report(name, check) {
  const { code, output } = await check()
  total[code === 0 ? 'passed' : 'failed'] += 1
  console.log(code === 0 ? `ok      ${name}` : `FAILED  ${name}\n${output}`)
}

async function unitTests() {
  const file = join(reports, 'unit.json')
  const { code } = await run('vitest', ['run', '--reporter=dot', '--reporter=json', `--outputFile.json=${file}`], { show: true })
  const result = read(file)
  count(result?.numPassedTests, result?.numFailedTests, code)
  for (const { name, assertionResults } of result?.testResults ?? []) {
    const passedLate = assertionResults.filter(({ status, failureMessages }) => status === 'passed' && failureMessages.length)
    unsteady.push(...passedLate.map(({ fullName }) => `${relative(root, name)}: ${fullName}`))
  }
}

async function journeys() {
  const file = join(reports, 'journeys.json')
  const { code } = await run('playwright', ['test', '--reporter=list,json'], { show: true, env: { PLAYWRIGHT_JSON_OUTPUT_NAME: file } })
  const result = read(file)
  const { expected = 0, flaky = 0, unexpected } = result?.stats ?? {}
  count(expected + flaky, unexpected, code)
  const journeys = result?.suites.flatMap(journeysIn) ?? []
  for (const { file, title, tests } of journeys) {
    const passedLate = tests.filter(({ status }) => status === 'flaky')
    unsteady.push(...passedLate.map(({ projectName }) => `e2e/${file}: ${title} (${projectName})`))
  }
}

function journeysIn({ specs = [], suites = [] }) {
  return [...specs, ...suites.flatMap(journeysIn)]
}

/** A run that ends badly counts as one failure at least, also when it broke off before its first test. */
function count(passed = 0, failed = 0, code = 0) {
  total.passed += passed
  total.failed += code === 0 ? failed : Math.max(failed, 1)
}

function read(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return null
  }
}
