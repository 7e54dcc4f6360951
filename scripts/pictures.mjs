// Takes the README's picture anew, from the running system.
import { ensureBuilt, ensureInstalled, fail, run } from './project.mjs'

ensureInstalled()
const build = await ensureBuilt()
if (build.code !== 0) fail(build.output)
const { code } = await run('playwright', ['test', '--config', 'e2e/pictures', '--reporter', 'line'], { show: true })
process.exit(code)
