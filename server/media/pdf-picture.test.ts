import sharp from 'sharp'
import { expect, it } from 'vitest'
import { pdfPicture } from './pdf-picture'

const pdf = (size: string) =>
  Buffer.from(`%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 ${size}]>> endobj
trailer <</Root 1 0 R>>
%%EOF`)

it.each([
  ['a page', '200 300', 100, 150],
  ['a long receipt', '100 400', 100, 400],
  ['a page as narrow as a line', '1 500', 1, 400],
  ['the longest line', '1 14400', 1, 400],
  ['a line that lies', '14400 1', 100, 1],
])('the picture of %s has a size', async (_, size, width, height) => {
  const picture = await pdfPicture({ content: pdf(size), width: 100 })
  expect(await sharp(picture).metadata()).toMatchObject({ width, height })
})
