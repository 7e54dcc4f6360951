import type { Readable } from 'node:stream'

const startLength = 16
const unknownType = 'application/octet-stream'

/** How files of these kinds begin; a dot stands for any character. */
const starts: [type: string, start: RegExp][] = [
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/png', /^\x89PNG/],
  ['image/gif', /^GIF8[79]a/],
  ['image/webp', /^RIFF.{4}WEBP/s],
  ['image/heic', /^.{4}ftyp(heic|heix|hevc|mif1|msf1)/s],
  ['application/pdf', /^%PDF-/],
]

/** The type by the content where it is a picture or a PDF, else as the client tells it. */
export function fileType(start: Uint8Array, told: string): string {
  const text = Buffer.from(start).toString('latin1')
  const found = starts.find(([, begin]) => begin.test(text))?.[0]
  if (found) return found
  const isPlain = /^[\w.+-]{1,60}\/[\w.+-]{1,100}$/.test(told) && !starts.some(([type]) => type === told)
  return isPlain ? told : unknownType
}

/** Looks at the beginning of a stream, and gives the whole of it. Nothing of an empty one. */
export async function lookInto(content: Readable): Promise<{ start: Uint8Array; whole: AsyncIterable<Uint8Array> } | undefined> {
  const chunks: AsyncIterator<Uint8Array> = content[Symbol.asyncIterator]()
  let start: Uint8Array = new Uint8Array()
  while (start.length < startLength) {
    const { value, done } = await chunks.next()
    if (done) break
    start = start.length ? Buffer.concat([start, value]) : value
  }
  if (!start.length) return undefined
  return { start: start.subarray(0, startLength), whole: wholeOf(start, chunks) }
}

async function* wholeOf(start: Uint8Array, chunks: AsyncIterator<Uint8Array>) {
  yield start
  for (let next = await chunks.next(); !next.done; next = await chunks.next()) yield next.value
}
