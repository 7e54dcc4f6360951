import { readSheet } from 'read-excel-file/node'
import sharp from 'sharp'
import { expect, it, vi } from 'vitest'
import { csvOf, pdfOf, type Sheet, workbookOf } from '.'
import { withBrowser } from './browser'
import { pdfTexts } from './testing'

const timezone = '+05:30'
const asker = { businessId: 1, userId: 11 }
const joined = new Date('2026-08-04T18:30:00Z') // 5 August for the business

const register: Sheet = {
  name: 'Register: August/2026 of all guards at every site',
  columns: [{ width: 30 }, { isText: true }],
  rows: [
    [{ value: 'Name', bold: true, columnSpan: 2 }, null, 'Joined', 'Pay'],
    ['=1+1', '00417', joined, { value: 1234.500000000001, format: '#,##0.00' }],
    ['Rao,\n"Ravi"', null, new Date('2026-08-05T09:00:00Z'), -3],
  ],
}

it('a workbook keeps texts as texts and shows the days of the business', async () => {
  const bytes = await workbookOf([register, register], { timezone })
  const rows = await readSheet(Buffer.from(bytes))
  expect(rows[1]).toEqual(['=1+1', '00417', new Date('2026-08-05T00:00:00Z'), 1234.5])
  expect(rows[2]).toEqual(['Rao,\n"Ravi"', null, new Date('2026-08-05T14:30:00Z'), -3])
})

it('a csv text is safe for spreadsheets, and plain for authorities', () => {
  expect(csvOf(register, { timezone })).toBe(
    `"Name","","Joined","Pay"\n"'=1+1","00417","05-08-2026","1,234.50"\n"Rao,\n""Ravi""","","05-08-2026 14:30","-3"\n`,
  )
  const plain = csvOf(register, { timezone, quote: '', separator: '#~#', lineEnd: '\r\n' })
  expect(plain.split('\r\n').slice(1)).toEqual(['=1+1#~#00417#~#05-08-2026#~#1,234.50', 'Rao, "Ravi"#~##~#05-08-2026 14:30#~#-3', ''])
})

const invoice = (number: number, lines = 3) =>
  `<style>td { padding: 4px }</style><h1>Invoice ${number}</h1><table>${'<tr><td>Guard</td></tr>'.repeat(lines)}</table>`

it('each record begins on a sheet, or in a column, and a long one runs on', async () => {
  const invoices = [invoice(1), invoice(2, 90), invoice(3)]
  const single = await pdfTexts(await pdfOf(invoices, { asker, footer: true }))
  expect(single.length).toBeGreaterThan(3)
  expect(single.filter((text) => text.includes('Invoice'))).toHaveLength(3)
  expect(single.join(' ').match(/Guard/g)).toHaveLength(96)
  expect(single.at(-1)).toContain(`Page ${single.length} of ${single.length}`)
  expect(
    await pdfTexts(
      await pdfOf(
        [1, 2, 3, 4, 5].map((each) => invoice(each)),
        { asker, perPage: 2 },
      ),
    ),
  ).toHaveLength(3)
})

it('a layout runs nothing and loads nothing but the pictures that it may have', async () => {
  const picture = await sharp({ create: { width: 20, height: 20, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  const asked: number[] = []
  const layout = `<style>p { color: black }</style><meta http-equiv="refresh" content="0;url=/other"><script>document.body.remove()</script>
    <iframe src="/frame"></iframe><form><input value="Password"></form><img src="http://elsewhere.test/a.png" onerror="document.body.remove()">
    <img src="/media/7"><p>&lt;b&gt;Rao &amp; Söhne&lt;/b&gt; राव</p>`
  const [text] = await pdfTexts(
    await pdfOf(layout, {
      asker,
      async picture(id) {
        asked.push(id)
        return { type: 'image/png', content: picture }
      },
    }),
  )
  expect(text).toContain('<b>Rao & Söhne</b> राव')
  expect(text).not.toContain('Password')
  expect(asked).toEqual([7])
})

it('whose documents take long keeps no other firm waiting, and a colleague for the first alone', async () => {
  let give = () => {}
  const late = new Promise<undefined>((resolve) => (give = () => resolve(undefined)))
  const slow = Array.from({ length: 3 }, () => pdfOf('<img src="/media/7">Slow', { asker, picture: () => late }))
  expect(await pdfTexts(await pdfOf('Payslip', { asker: { businessId: 2, userId: 21 } }))).toEqual(['Payslip'])
  const ready: string[] = []
  slow.forEach((pdf) => pdf.then(() => ready.push('slow')))
  const colleague = pdfOf('Payslip', { asker: { businessId: 1, userId: 12 } }).then(() => ready.push('colleague'))
  give()
  await Promise.all([...slow, colleague])
  expect(ready).toEqual(['slow', 'colleague', 'slow', 'slow'])
  expect(await Promise.all(slow.map(async (pdf) => pdfTexts(await pdf)))).toEqual([['Slow'], ['Slow'], ['Slow']])
})

it.each([
  [20, 30],
  [21, 120],
])('%i records that are not ready after %i seconds are given up, and the next document is made', async (count, seconds) => {
  const timeout = vi.spyOn(AbortSignal, 'timeout')
  const end = new AbortController()
  timeout.mockReturnValueOnce(end.signal)
  const picture = async () => {
    end.abort()
    return new Promise<undefined>(() => {})
  }
  const records = Array<string>(count).fill('<img src="/media/7">')
  await expect(pdfOf(records, { asker, picture })).rejects.toThrow('This document takes too long to print.')
  expect(timeout).toHaveBeenCalledWith(seconds * 1000)
  timeout.mockRestore()
  expect(await pdfTexts(await pdfOf('Invoice', { asker }))).toEqual(['Invoice'])
})

it('a server without a browser says what is missing, and a lost browser is replaced', async () => {
  await withBrowser((browser) => browser.close())
  vi.stubEnv('PATH', '').stubEnv('CHROMIUM_PATH', '')
  await expect(pdfOf('Invoice', { asker })).rejects.toMatchObject({
    status: 422,
    message: expect.stringContaining('PDFs need Chromium on the server.'),
  })
  vi.unstubAllEnvs()
  expect(await pdfTexts(await pdfOf('Invoice', { asker }))).toEqual(['Invoice'])
})
