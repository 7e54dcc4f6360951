/** Small pictures of files, made when first asked for and kept beside them. */
import { randomUUID } from 'node:crypto'
import { readFile, rename, rm, writeFile } from 'node:fs/promises'
import { buffer } from 'node:stream/consumers'
import type { Session } from 'server/accounts/sessions'
import { atMost, fairTurns } from 'server/at-most'
import { type StoredFile, shownTypes } from 'server/files'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { inThread } from 'server/threads'
import sharp, { type Sharp } from 'sharp'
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

/** Documents that were given up after a minute. Nobody waits for them a second time. */
const endless = new Set<string>()

export async function thumbnailOf(system: System, session: Session, file: StoredFile): Promise<Thumbnail> {
  if ((!shownTypes.includes(file.type) && file.type !== 'application/pdf') || endless.has(file.id)) return kindCard(file)
  const path = system.files.thumbnailPath(file.id)
  const known = await readFile(path).catch(() => undefined)
  if (known) return { type: 'image/webp', content: known }
  const made = making.get(path) ?? keepNew(system, session, file, path).finally(() => making.delete(path))
  making.set(path, made)
  return made.then(
    (content) => ({ type: 'image/webp', content }),
    (failure: Error) => {
      if (failure instanceof Refusal) endless.add(file.id)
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
  return inTurn(async () => {
    const stored = await system.files.read(file.id)
    const picture = stored && (await uprightPicture(await buffer(stored.content)))
    const content = await picture?.resize({ width: printedSide, height: printedSide, fit: 'inside', withoutEnlargement: true }).toBuffer()
    return content && { type: file.type, content }
  })
}

/**
 * A small file can hold a picture that takes seconds and a gigabyte. Node has four threads for pictures, for passwords and for the
 * answers that it compresses: pictures get half of them, and each person in a firm his turn.
 */
const inTurn = atMost(2)
const ofPictures = fairTurns()
const ofDocuments = fairTurns()

async function keepNew({ files }: System, session: Session, file: StoredFile, path: string): Promise<Uint8Array> {
  const draw = async (small: (content: Uint8Array) => Promise<Uint8Array>) => {
    const stored = await files.read(file.id)
    if (!stored) throw new Error('The file has no content')
    return small(await buffer(stored.content))
  }
  const made = await (file.type === 'application/pdf'
    ? ofDocuments(session, () => draw(firstPage))
    : ofPictures(session, () => inTurn(() => draw(smallPicture))))
  // Another server may read it at this moment.
  const own = `${path}.${randomUUID()}`
  await writeFile(own, made, { mode: 0o600 })
  await rename(own, path).catch(() => rm(own, { force: true }))
  return made
}

/** Without the photo's data, which tell where somebody lives. */
async function smallPicture(content: Uint8Array): Promise<Uint8Array> {
  const picture = await uprightPicture(content)
  return picture.resize({ width: longestSide, height: longestSide, fit: 'inside', withoutEnlargement: true }).webp().toBuffer()
}

/** Photos are read line by line. Of other pictures all pixels are in memory at once. */
const mostPixelsAtOnce = 50_000_000

async function uprightPicture(content: Uint8Array): Promise<Sharp> {
  const picture = sharp(content)
  const { format, isProgressive, width, height } = await picture.metadata()
  const isReadByLine = (format === 'jpeg' || format === 'png') && !isProgressive
  if (!isReadByLine && width * height > mostPixelsAtOnce) throw new Error('It has too many pixels')
  return picture.rotate()
}

/** In a thread of its own: a page can be made to take long. */
const firstPage = async (content: Uint8Array): Promise<Uint8Array> =>
  sharp(await inThread<Uint8Array>('pdfPicture', { content, width: pageWidth }))
    .webp()
    .toBuffer()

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
