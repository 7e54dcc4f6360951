// Runs the system: installs what is missing, builds what has changed, starts the server in this process.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { ensureBuilt, ensureInstalled, fail, root } from './project.mjs'

ensureInstalled()
const build = await ensureBuilt()
if (build.code !== 0) fail(build.output)
process.chdir(root)
await import(pathToFileURL(join(root, 'dist', 'server', 'main.js')).href)
