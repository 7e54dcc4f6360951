/** The bridge to a phone's folders takes text only. Pieces keep a long film out of memory. */
import { type Directory, Filesystem } from '@capacitor/filesystem'

interface Place {
  path: string
  directory: Directory
}

/** 3 bytes become 4 letters. */
const pieceSize = 3 * 256 * 1024

export async function writeInPieces(place: Place, content: Blob): Promise<void> {
  await Filesystem.writeFile({ ...place, recursive: true, data: await toBase64(content.slice(0, pieceSize)) })
  for (let start = pieceSize; start < content.size; start += pieceSize)
    await Filesystem.appendFile({ ...place, data: await toBase64(content.slice(start, start + pieceSize)) })
}

/** Rejects when there is no such file. */
export async function readInPieces(place: Place): Promise<Blob> {
  const { size } = await Filesystem.stat(place)
  if (size <= pieceSize) return toBlob((await Filesystem.readFile(place)).data)
  const pieces: Blob[] = []
  return new Promise((resolve, reject) => {
    Filesystem.readFileInChunks({ ...place, chunkSize: pieceSize }, (piece, failure) => {
      if (failure || !piece) reject(failure)
      else if (piece.data) pieces.push(toBlob(piece.data))
      // An empty piece is the end.
      else resolve(new Blob(pieces))
    }).catch(reject)
  })
}

/** The web version of the bridge has no need of text. */
const toBlob = (data: string | Blob) => (typeof data === 'string' ? new Blob([fromBase64(data)]) : data)

function toBase64(piece: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '')
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(piece)
  })
}

export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const letters = atob(text)
  const bytes = new Uint8Array(letters.length)
  for (let at = 0; at < letters.length; at++) bytes[at] = letters.charCodeAt(at)
  return bytes
}
