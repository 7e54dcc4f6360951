// Measures in ratios: within each group everything is compared with the last entry.
import { ensureInstalled, run } from './project.mjs'

ensureInstalled()
const { code } = await run('vitest', ['bench', '--run', '--project', 'utc', ...process.argv.slice(2)], { show: true })
process.exit(code)
