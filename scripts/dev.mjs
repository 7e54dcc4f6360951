// Reloads while you work: Vite serves the app, the server starts again after each change of its build.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { ensureInstalled, root } from './project.mjs'

ensureInstalled()
const port = Number(process.env.PORT ?? 3000)
const env = { ...process.env, PORT: String(port), API_PORT: String(port + 1) }
const vite = join(root, 'node_modules', '.bin', 'vite')
const start = (program, args, settings = env) =>
  spawn(program, args, { cwd: root, env: settings, stdio: 'inherit', shell: process.platform === 'win32' })

const builder = start(vite, ['build', '--watch', '-c', 'vite.server.config.ts', '--logLevel', 'warn'])
const app = start(vite, ['--host', env.HOST ?? 'localhost'])
// The first build may still be on its way: Node's own watcher starts the server again as soon as the file is there.
const server = start(process.execPath, ['--watch', join('dist', 'server', 'main.js')], { ...env, PORT: env.API_PORT })
const all = [builder, app, server]
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => all.forEach((child) => child.kill(signal)))
