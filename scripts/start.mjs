// Runs the system: installs what is missing, builds what has changed, starts the server in this process.
// "backup FILE" and "restore FILE" save the data and bring it back, "build" ends before the server starts.
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { endWithNpm, ensureBuilt, ensureInstalled, fail, loadSettings, root } from './project.mjs'

endWithNpm()
loadSettings()
ensureInstalled()
const build = await ensureBuilt()
if (build.code !== 0) fail(build.output)
if (process.argv[2] === 'build') process.exit()
if (process.argv[3]) process.argv[3] = resolve(process.argv[3])
process.chdir(root)
await import(pathToFileURL(join(root, 'dist', 'server', 'main.js')).href)
