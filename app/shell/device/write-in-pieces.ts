import { type Directory, Filesystem } from '@capacitor/filesystem'

/** 3 bytes become 4 letters. */
const pieceSize = 3 * 256 * 1024

/** Writes a file of the phone. The bridge to its folders takes text only; pieces keep a long film out of memory. */
export async function writeInPieces(place: { path: string; directory: Directory }, content: Blob): Promise<void> {
  await Filesystem.writeFile({ ...place, recursive: true, data: await toBase64(content.slice(0, pieceSize)) })
  for (let start = pieceSize; start < content.size; start += pieceSize)
    await Filesystem.appendFile({ ...place, data: await toBase64(content.slice(start, start + pieceSize)) })
}

function toBase64(piece: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '')
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(piece)
  })
}
