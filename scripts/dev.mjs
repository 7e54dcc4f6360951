// Reloads while you work: Vite serves the app, and the server starts again after each change of its build.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { ensureBuilt, ensureInstalled, fail, root } from './project.mjs'

ensureInstalled()
const build = await ensureBuilt()
if (build.code !== 0) fail(build.output)

const port = Number(process.env.PORT ?? 3000)
const env = { ...process.env, PORT: String(port), API_PORT: String(port + 1) }
const vite = join(root, 'node_modules', '.bin', 'vite')
const start = (program, args, settings = env) =>
  spawn(program, args, { cwd: root, env: settings, stdio: 'inherit', shell: process.platform === 'win32' })

const all = [
  start(vite, ['build', '--watch', '-c', 'vite.server.config.ts', '--logLevel', 'warn']),
  start(vite, ['--host', env.HOST ?? 'localhost']),
  start(process.execPath, ['--watch', join('dist', 'server', 'main.js')], { ...env, PORT: env.API_PORT }),
]
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => all.forEach((child) => child.kill(signal)))
