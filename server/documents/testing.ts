import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'

/** What stands on each page of a PDF. */
export async function pdfTexts(bytes: Uint8Array): Promise<string[]> {
  const loading = getDocument({ data: new Uint8Array(bytes), verbosity: 0 })
  const document = await loading.promise
  const texts: string[] = []
  for (let number = 1; number <= document.numPages; number++) {
    const { items } = await (await document.getPage(number)).getTextContent()
    texts.push(items.map((item) => ('str' in item ? item.str : '')).join(''))
  }
  await loading.destroy()
  return texts
}

/** How far the text of a PDF reaches to the right, as a share of the sheet. */
export async function widestLine(pdf: Uint8Array): Promise<number> {
  const document = await getDocument({ data: new Uint8Array(pdf), verbosity: 0 }).promise
  const page = await document.getPage(1)
  const { items } = await page.getTextContent()
  const ends = items.map((item) => ('str' in item && item.str.trim() ? item.transform[4] + item.width : 0))
  return Math.max(...ends) / page.getViewport({ scale: 1 }).width
}

/** In points, as they come out of the printer. */
export async function smallestLetter(pdf: Uint8Array): Promise<number> {
  const document = await getDocument({ data: new Uint8Array(pdf), verbosity: 0 }).promise
  const { items } = await (await document.getPage(1)).getTextContent()
  return Math.min(...items.flatMap((item) => ('str' in item && item.str.trim() ? Math.abs(item.transform[3]) : [])))
}
