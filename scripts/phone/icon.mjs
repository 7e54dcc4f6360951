import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from '../project.mjs'

/** The app's sign in white. A picture that is there already keeps its size; `share` is the part that the sign takes of it. */
export async function drawSign(file, { share, ground, size }) {
  const width = size ?? (await sizeOf(file)).width
  await draw(file, { width, height: width, ink: 'white', ground, share })
}

/** What stands on the screen until the app has loaded. */
export async function drawStart(file, colour) {
  await draw(file, { ...(await sizeOf(file)), ink: colour, ground: 'white', share: 0.2 })
}

async function draw(file, { width, height, ink, ground, share }) {
  const { default: sharp } = await import('sharp')
  const svg = readFileSync(join(root, 'phone', 'icon.svg'), 'utf8').replace('currentColor', ink)
  const length = Math.round(Math.min(width, height) * share)
  const sign = await sharp(Buffer.from(svg), { density: 72 * Math.ceil(length / 24) })
    .resize(length)
    .png()
    .toBuffer()
  const picture = sharp({ create: { width, height, channels: 4, background: ground ?? '#0000' } }).composite([{ input: sign }])
  // The App Store takes no icon that could be seen through.
  await (ground ? picture.flatten({ background: ground }).removeAlpha() : picture).png().toFile(file)
}

async function sizeOf(file) {
  const { default: sharp } = await import('sharp')
  const { width, height } = await sharp(file).metadata()
  return { width, height }
}
