/** A shift that asks for its payslips at once, against what the browser takes for the same sheets. */
import { bench, describe } from 'vitest'
import { pdfOf } from '.'
import { withBrowser } from './browser'

const line = '<tr><td>Basic Salary</td><td>9000</td><td>राव</td></tr>'
const payslips = Array.from({ length: 20 }, (_, at) => `<h1>Payslip ${at}</h1><table>${line.repeat(25)}</table>`)
const few = { iterations: 3, warmupIterations: 1, time: 0, warmupTime: 0 }

describe('20 single sheets', () => {
  bench(
    'asked for at once',
    async () => void (await Promise.all(payslips.map((text) => pdfOf(text, { asker: { businessId: 1, userId: 1 } })))),
    few,
  )
  bench(
    'by the browser alone, each on a new page',
    () =>
      withBrowser(async (browser) => {
        for (const text of payslips) {
          const page = await browser.newPage()
          await page.setContent(text)
          await page.pdf()
          await page.close()
        }
      }),
    few,
  )
})
