/** Runs in a thread of its own: a page can keep the processor busy for seconds. */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'

interface PdfPictureInput {
  content: Uint8Array
  width: number
}

/** Fonts that documents expect on every machine, and what decodes scans. */
const library = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'))
const placeOf = (folder: string) => join(library, folder, '/')
const places = { standardFontDataUrl: placeOf('standard_fonts'), cMapUrl: placeOf('cmaps'), wasmUrl: placeOf('wasm') }

interface CanvasFactory {
  create(
    width: number,
    height: number,
  ): { canvas: HTMLCanvasElement & { toBuffer(type: string): Uint8Array }; context: CanvasRenderingContext2D }
}

/** A picture is at most so many times as high as it is to be wide. */
const longest = 4

/** The first page of a PDF as a PNG picture. */
export async function pdfPicture({ content, width }: PdfPictureInput): Promise<Uint8Array> {
  const loading = getDocument({ data: new Uint8Array(content), ...places, isEvalSupported: false, verbosity: 0 })
  try {
    const document = await loading.promise
    const page = await document.getPage(1)
    const { width: own, height } = page.getViewport({ scale: 1 })
    // The picture of a page as narrow as a line would take gigabytes.
    const viewport = page.getViewport({ scale: Math.min(width / own, (longest * width) / height) })
    // A canvas without width takes one that it chooses itself.
    const [wide, high] = [viewport.width, viewport.height].map((side) => Math.max(1, side))
    const { canvas, context } = (document.canvasFactory as CanvasFactory).create(wide, high)
    await page.render({ canvas, canvasContext: context, viewport }).promise
    return canvas.toBuffer('image/png')
  } finally {
    await loading.destroy()
  }
}
