// What every command needs before the installed packages can be used: Node alone runs this file.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { userInfo } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))

refuseOldNode()

function refuseOldNode() {
  const { engines } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'))
  const needed = engines.node.replace('>=', '')
  const numbers = (version) => version.split('.').map(Number)
  const [[major, minor], [ownMajor, ownMinor]] = [numbers(needed), numbers(process.versions.node)]
  if (ownMajor > major || (ownMajor === major && ownMinor >= minor)) return
  fail(`Brixholm needs Node.js ${needed} or newer, and this is ${process.versions.node}.`)
}

/** A signal to "npm start" reaches npm alone, which leaves its command running without a parent. */
export function endWithNpm() {
  if (!process.env.npm_lifecycle_event) return
  const parent = process.ppid
  const watch = setInterval(() => {
    if (process.ppid === parent) return
    clearInterval(watch)
    process.kill(process.pid, 'SIGTERM')
  }, 500)
  watch.unref()
}

/** Takes over the settings that stand in `.env`. What the environment says goes before. */
export function loadSettings() {
  const file = join(root, '.env')
  if (!existsSync(file)) return
  try {
    process.loadEnvFile(file)
  } catch {
    fail(`The settings in ${file} cannot be read. Run "chown ${userInfo().username} ${file}" as root.`)
  }
}

/** Installs the packages when they are missing or older than the lock file. */
export function ensureInstalled() {
  const installed = join(root, 'node_modules', '.package-lock.json')
  if (existsSync(installed) && changed(installed) >= changed(join(root, 'package-lock.json'))) return
  console.log('Installing packages ...')
  const { status } = spawnSync('npm', ['ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: windows,
  })
  if (status !== 0) fail('The packages could not be installed. The reason stands above, in the words of npm.')
}

/** Builds app and server when a source is newer than the last build; resolves with exit code and output. */
export async function ensureBuilt() {
  const built = join(root, 'dist', 'server', 'main.js')
  const page = join(root, 'dist', 'app', 'index.html')
  if (existsSync(built) && existsSync(page) && Math.min(changed(built), changed(page)) >= newestSource()) return { code: 0, output: '' }
  console.log('Building ...')
  const builds = await Promise.all([
    run('vite', ['build', '--logLevel', 'warn']),
    run('vite', ['build', '--logLevel', 'warn', '-c', 'vite.server.config.ts']),
  ])
  // Afterwards, because each of them needs much memory.
  if (builds.every((build) => build.code === 0)) builds.push(await run('node', [join('scripts', 'new-database.mjs')]))
  const broken = builds.filter((build) => build.code !== 0)
  return { code: broken.length, output: broken.map((build) => build.output).join('\n') }
}

/** Runs a program of the installed packages; resolves with its exit code and all it printed. */
export function run(program, args, { env = {}, show = false } = {}) {
  return new Promise((resolve) => {
    const child = spawn(program === 'node' ? process.execPath : join(root, 'node_modules', '.bin', program), args, {
      cwd: root,
      shell: windows,
      env: { ...process.env, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    let output = ''
    for (const stream of [child.stdout, child.stderr]) {
      stream.on('data', (text) => {
        output += text
        if (show) process.stdout.write(text)
      })
    }
    child.on('error', (error) => resolve({ code: 1, output: `${output}${error.message}` }))
    child.on('close', (code) => resolve({ code: code ?? 1, output }))
  })
}

export function fail(message) {
  console.error(message)
  process.exit(1)
}

const windows = process.platform === 'win32'
const sources = [
  'app',
  'core',
  'expressions',
  'server',
  'phone/native.json',
  'capacitor.config.json',
  'package-lock.json',
  'tsconfig.json',
  'vite.config.ts',
  'vite.server.config.ts',
]

function newestSource() {
  return Math.max(...sources.map((source) => newestIn(join(root, source))))
}

function newestIn(path) {
  const { mtimeMs } = statSync(path)
  if (!statSync(path).isDirectory()) return mtimeMs
  return readdirSync(path).reduce((newest, name) => Math.max(newest, newestIn(join(path, name))), mtimeMs)
}

function changed(path) {
  return statSync(path).mtimeMs
}
