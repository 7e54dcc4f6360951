// Measures in ratios: within each group everything is compared with the last entry, by the medians of the same run.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ensureInstalled, run } from './project.mjs'

ensureInstalled()
const folder = mkdtempSync(join(tmpdir(), 'brixholm-bench-'))
const file = join(folder, 'bench.json')
const { code, output } = await run('vitest', ['bench', '--run', '--project', 'utc', '--outputJson', file, ...process.argv.slice(2)])
if (code !== 0) console.error(output)
for (const { groups } of readJson(file).files) for (const group of groups) print(group)
rmSync(folder, { recursive: true, force: true })
process.exit(code)

function print({ fullName, benchmarks }) {
  const last = benchmarks.at(-1)
  console.log(fullName.replace(/^\S+ > /, ''))
  for (const { name, median } of benchmarks.slice(0, -1))
    console.log(`  ${(median / last.median).toFixed(2)} x   ${name}, against ${last.name}`)
}

function readJson(path) {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    return { files: [] }
  }
}
