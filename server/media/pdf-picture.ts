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

/** The first page of a PDF as a PNG picture. */
export async function pdfPicture({ content, width }: PdfPictureInput): Promise<Uint8Array> {
  const loading = getDocument({ data: new Uint8Array(content), ...places, isEvalSupported: false, verbosity: 0 })
  try {
    const document = await loading.promise
    const page = await document.getPage(1)
    const { width: own } = page.getViewport({ scale: 1 })
    const viewport = page.getViewport({ scale: width / own })
    const { canvas, context } = (document.canvasFactory as CanvasFactory).create(viewport.width, viewport.height)
    await page.render({ canvas, canvasContext: context, viewport }).promise
    return canvas.toBuffer('image/png')
  } finally {
    await loading.destroy()
  }
}
