/** Small pictures of files, made when first asked for and kept beside them. */
import { randomUUID } from 'node:crypto'
import { readFile, rename, rm, writeFile } from 'node:fs/promises'
import { buffer } from 'node:stream/consumers'
import type { Session } from 'server/accounts/sessions'
import { fairTurns } from 'server/at-most'
import { type StoredFile, shownTypes } from 'server/files'
import type { System } from 'server/system'
import { inThread } from 'server/threads'
import sharp from 'sharp'
import { openMedia } from './open-media'

interface Thumbnail {
  type: string
  content: Uint8Array
}

const longestSide = 480
/** The viewer shows it in place of the document. */
const pageWidth = 1000

/** Those that are being made. */
const making = new Map<string, Promise<Uint8Array>>()

export async function thumbnailOf(system: System, session: Session, file: StoredFile): Promise<Thumbnail> {
  if (!shownTypes.includes(file.type) && file.type !== 'application/pdf') return kindCard(file)
  const path = system.files.thumbnailPath(file.id)
  const known = await readFile(path).catch(() => undefined)
  if (known) return { type: 'image/webp', content: known }
  const made = making.get(path) ?? keepNew(system, session, file, path).finally(() => making.delete(path))
  making.set(path, made)
  return made.then(
    (content) => ({ type: 'image/webp', content }),
    (failure: Error) => {
      // A damaged file, most likely.
      console.warn(`No picture of file ${file.id}:`, failure.message)
      return kindCard(file)
    },
  )
}

const printedSide = 1200

/** A picture for a document: upright, and no larger than paper shows. Nothing for a file that the caller may not open. */
export async function mediaPicture(system: System, session: Session, id: number): Promise<Thumbnail | undefined> {
  const file = await openMedia(system, session, id)
  if (!file || !shownTypes.includes(file.type)) return undefined
  const stored = await system.files.read(file.id)
  const picture = stored && sharp(await buffer(stored.content)).rotate()
  const content = await picture?.resize({ width: printedSide, height: printedSide, fit: 'inside', withoutEnlargement: true }).toBuffer()
  return content && { type: file.type, content }
}

async function keepNew({ files }: System, session: Session, file: StoredFile, path: string): Promise<Uint8Array> {
  const stored = await files.read(file.id)
  if (!stored) throw new Error('The file has no content')
  const content = await buffer(stored.content)
  const made = await (file.type === 'application/pdf' ? firstPage(session, content) : smallPicture(content))
  // Another server may read it at this moment.
  const own = `${path}.${randomUUID()}`
  await writeFile(own, made, { mode: 0o600 })
  await rename(own, path).catch(() => rm(own, { force: true }))
  return made
}

/** Upright, and without the photo's data, which tell where somebody lives. */
const smallPicture = (content: Uint8Array) =>
  sharp(content).rotate().resize({ width: longestSide, height: longestSide, fit: 'inside', withoutEnlargement: true }).webp().toBuffer()

const inFairTurn = fairTurns()

/** A page can be made to take long. */
async function firstPage(session: Session, content: Uint8Array): Promise<Uint8Array> {
  return sharp(await inFairTurn(session, () => inThread<Uint8Array>('pdfPicture', { content, width: pageWidth })))
    .webp()
    .toBuffer()
}

/** A card that names the kind of file. */
function kindCard({ name }: StoredFile): Thumbnail {
  const kind = /\.([a-z0-9]{1,5})$/i.exec(name)?.[1].toUpperCase() ?? 'FILE'
  const card = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 240 300" width="240" height="300">
  <path d="M20 10h140l60 60v220H20z" fill="#f4f5f7" stroke="#c3c8d0" stroke-width="4" stroke-linejoin="round"/>
  <path d="M160 10v60h60" fill="none" stroke="#c3c8d0" stroke-width="4" stroke-linejoin="round"/>
  <text x="120" y="190" font-family="sans-serif" font-size="44" font-weight="bold" fill="#5b6472" text-anchor="middle">${kind}</text>
</svg>`
  return { type: 'image/svg+xml', content: Buffer.from(card) }
}
