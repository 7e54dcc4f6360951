/** The positions of a day in few bytes: column by column the steps from one to the next, and these compressed. */
import { deflateRawSync, inflateRawSync } from 'node:zlib'
import type { Fix } from './fixes'

/** Whole numbers of 32 bits, exact to a centimetre. Unknown values are -1. */
const columns: { read(fix: Fix): number; scale: number }[] = [
  { read: ({ latitude }) => latitude, scale: 1e7 },
  { read: ({ longitude }) => longitude, scale: 1e7 },
  { read: ({ accuracy }) => accuracy ?? -1, scale: 1 },
  { read: ({ speed }) => speed ?? -1, scale: 10 },
]

/** In the order of their times, which lie within some days. */
export function packFixes(fixes: Fix[]): Buffer {
  const [first] = fixes
  const numbers = new Int32Array(fixes.length * (columns.length + 1))
  for (const [index, fix] of fixes.entries()) {
    numbers[index] = index ? fix.time - fixes[index - 1].time : 0
    for (const [column, { read, scale }] of columns.entries()) {
      const now = Math.round(read(fix) * scale)
      const before = index ? Math.round(read(fixes[index - 1]) * scale) : 0
      numbers[(column + 1) * fixes.length + index] = now - before
    }
  }
  const start = Buffer.alloc(8)
  start.writeDoubleLE(first?.time ?? 0)
  return Buffer.concat([start, deflateRawSync(Buffer.from(numbers.buffer))])
}

export function unpackFixes(packed: Buffer): Fix[] {
  const bytes = inflateRawSync(packed.subarray(8))
  const numbers = new Int32Array(new Uint8Array(bytes).buffer)
  const count = numbers.length / (columns.length + 1)
  const last = [0, 0, 0, 0]
  let time = packed.readDoubleLE()
  return Array.from({ length: count }, (_, index) => {
    time += numbers[index]
    for (const column of columns.keys()) last[column] = (last[column] + numbers[(column + 1) * count + index]) | 0
    const [latitude, longitude, accuracy, speed] = columns.map(({ scale }, column) => last[column] / scale)
    return { time, latitude, longitude, accuracy: accuracy < 0 ? null : accuracy, speed: speed < 0 ? null : speed }
  })
}
