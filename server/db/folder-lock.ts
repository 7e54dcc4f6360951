import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Takes the data folder for this process and returns how to give it back. Two processes on one folder would destroy it.
 * The lock names its process, so that the lock of a server that was killed does not count.
 */
export function lockFolder(folder: string): () => void {
  mkdirSync(folder, { recursive: true })
  const lock = join(folder, 'server.lock')
  if (!take(lock)) {
    const found = read(lock)
    if (!isRunning(found)) moveAway(lock, found)
    if (!take(lock)) throw inUse(folder, read(lock))
  }
  return () => rmSync(lock, { force: true })
}

function take(lock: string): boolean {
  try {
    writeFileSync(lock, holder(process.pid), { flag: 'wx' })
    return true
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw failure
  }
}

function moveAway(lock: string, abandoned: string) {
  const aside = `${lock}.${process.pid}`
  try {
    renameSync(lock, aside)
  } catch {
    return // another server was faster
  }
  // Between the look and the move another server may have taken the folder.
  if (read(aside) === abandoned) rmSync(aside)
  else renameSync(aside, lock)
}

function isRunning(found: string): boolean {
  const pid = Number.parseInt(found, 10)
  if (!pid) return false
  try {
    process.kill(pid, 0)
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code === 'ESRCH') return false
  }
  return holder(pid) === found
}

/** The process and, where the system tells it, its start, because numbers of processes are used again. */
function holder(pid: number): string {
  const [state, ...facts] = read(`/proc/${pid}/stat`).split(') ').at(-1)!.split(' ')
  if (state === 'Z') return '' // killed, and its parent has not asked how it ended
  return facts.length ? `${pid} started at tick ${facts[18]}\n` : `${pid}\n`
}

function read(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

function inUse(folder: string, found: string): Error {
  const pid = Number.parseInt(found, 10)
  return new Error(
    `The data folder ${folder} is in use by another server (process ${pid}). Stop it first. A second server needs a DATA_DIR of its own.`,
  )
}
