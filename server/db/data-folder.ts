/** What the machine makes of the data folder: who reads it, how much goes in, and why a database in it does not open. */
import { accessSync, chmodSync, constants, existsSync, mkdirSync, readdirSync, readFileSync, statfsSync } from 'node:fs'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import { PGlite } from '@electric-sql/pglite'
import { Refusal } from 'server/refusal'

const megabyte = 1024 * 1024
/**
 * The engine never comes back from a disk that is really full, so it stops before. Accounts go on longer than records, and records than
 * files.
 */
const neededFor = { files: 256 * megabyte, records: 64 * megabyte, accounts: 32 * megabyte }

/** Pay and bank accounts lie in it: no other account of the machine looks inside. */
export function closeFolder(folder: string) {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    chmodSync(folder, 0o700)
  } catch (failure) {
    const { code, message } = failure as NodeJS.ErrnoException
    if (code !== 'EPERM' && code !== 'EACCES')
      throw new Error(`The data folder ${folder} cannot be used: ${message}. Set DATA_DIR to another one.`)
    if (existsSync(folder)) throw foreignFolder(folder, 'it belongs to another account.')
    throw new Error(`There is no data folder ${folder}. Run "install -d -o ${userInfo().username} ${folder}" as root, or set DATA_DIR.`)
  }
}

const writes = /^\s*(insert|update|delete)\b|^\s*with\b[\s\S]*\b(insert into|update \w+\.\w+|delete from)\b/i

/** Reading goes on. */
export function refuseWhenFull(folder: string, sql: string) {
  if (writes.test(sql)) refuseWithoutRoom(folder, /\bapplications\./.test(sql) ? 'records' : 'accounts')
}

export function refuseWithoutRoom(folder: string, use: keyof typeof neededFor) {
  if (freeIn(folder) >= neededFor[use]) return
  throw use === 'files'
    ? new Refusal(507, 'The disk of the server is almost full. It takes no files until there is room again.')
    : diskIsFull()
}

export const diskIsFull = () => new Refusal(507, 'The disk of the server is full. Nothing can be saved until there is room again.')

/** The engine's own words for any trouble at its start are "failed to initialize properly". */
export async function reasonOf(failure: Error, folder: string): Promise<Error> {
  const place = join(folder, 'database')
  const foreign = [folder, place, ...(existsSync(place) ? readdirSync(place) : []).map((name) => join(place, name))].find(isClosed)
  if (foreign) return foreignFolder(folder, `${foreign} belongs to another account.`)
  if (freeIn(folder) < neededFor.records) return new Error(`The disk is full. Make room for ${folder}, then start again.`)
  const made = versionOf(place)
  const own = await ownVersion()
  if (!made || made === own) return failure
  return new Error(
    `The database in ${folder} was made by PostgreSQL ${made}, and this version has PostgreSQL ${own}. Start the version that made it ` +
      'once more with "node scripts/start.mjs backup FILE", then this one with an empty DATA_DIR and "node scripts/start.mjs restore FILE".',
  )
}

function freeIn(folder: string): number {
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize
}

function isClosed(path: string): boolean {
  try {
    accessSync(path, constants.R_OK | constants.W_OK)
    return false
  } catch (failure) {
    return (failure as NodeJS.ErrnoException).code !== 'ENOENT'
  }
}

const foreignFolder = (folder: string, reason: string) =>
  new Error(`The data folder ${folder} cannot be used: ${reason} Run "chown -R ${userInfo().username} ${folder}" as root, or set DATA_DIR.`)

function versionOf(place: string): string | undefined {
  const file = join(place, 'PG_VERSION')
  return existsSync(file) ? readFileSync(file, 'utf8').trim() : undefined
}

async function ownVersion(): Promise<string> {
  const engine = await PGlite.create()
  const { rows } = await engine.query<{ version: string }>(`select split_part(current_setting('server_version'), '.', 1) as version`)
  await engine.close()
  return rows[0].version
}
