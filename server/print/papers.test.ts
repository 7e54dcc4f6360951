/** Invoices as customers get them, with the layout that comes with the folder. */
import { invoiceTempl } from 'core/brxl/templates/folders/starter-folders/config/invoiceTempl'
import { renderPrint } from 'core/utils/vyx-print'
import { pdfOf } from 'server/documents'
import { pdfTexts, widestLine } from 'server/documents/testing'
import sharp from 'sharp'
import { expect, it } from 'vitest'

const profile = {
  name: 'Sharp Eye Security',
  logo: [1],
  locationItems: [{ locationCode: 'HO', address1: 'Plot 14, Phase II', city: 'Navi Mumbai' }],
  bankDetails: [
    { bankName: 'State Bank of India', bankAcNo: '30123456789', bankIfscCode: 'SBIN0001234' },
    { bankName: 'HDFC Bank', bankAcNo: '50200012345678', bankIfscCode: 'HDFC0000123' },
  ],
}

const address = 'https://www.harbour-logistics.example/tenders_2026_security_annexure_b_scope_of_work_and_rates_HLWL_SEC_2026_27_0042'

const amounts = { qty: 2, totalDays: 62, monthlyRate: 13500, amount: 25488, cgst: 9, sgst: 9, totalPayable: 33083.42 }

async function paper(count: number, perPage: 1 | 2 = 1) {
  const invoiceItems = Array.from({ length: count }, (_, index) => ({
    ...{ ...amounts, sacCode: '998525', uom: 'Head', locationCode: 'Bhiwandi-WH-12' },
    description: index ? `Security Supervisor ${index + 1}` : address,
  }))
  const customerId = [{ name: 'Harbour Logistics', address1: '4 Pier', city: 'Mumbai' }]
  const customFields = {
    month: '12',
    year: '2026',
    customerId,
    invoiceItems,
    itemizeByLocationCode: true,
    cgstAmt: 1,
    netPayable: 141761.07,
  }
  const record = { id: 1, type: 'invoices', attributes: { customFields } }
  const text = renderPrint(record, { layout: invoiceTempl(), profile, env: { webServerBaseUrl: '/media/' } })
  const tall = { width: 200, height: 900, channels: 3, background: 'teal' } as const
  const content = await sharp({ create: tall }).png().toBuffer()
  return pdfOf(text, {
    asker: { businessId: 1, userId: 1 },
    perPage,
    footer: true,
    fitsWidth: true,
    picture: async () => ({ type: 'image/png', content }),
  })
}

it('a usual invoice has one sheet, whatever its logo and the addresses in its lines', async () => {
  const pdf = await paper(4)
  const [sheet, ...others] = await pdfTexts(pdf)
  expect(others).toEqual([])
  expect(sheet).toContain('50200012345678')
  expect(await widestLine(pdf)).toBeLessThan(0.96)
  expect(await pdfTexts(await paper(4, 2))).toHaveLength(1)
})

it('a long one names its columns on each sheet, and keeps totals, bank and signature together', async () => {
  const sheets = await pdfTexts(await paper(60))
  expect(sheets.map((sheet) => sheet.includes('TOTALPAYABLE'))).toEqual([true, true])
  const ending = ['Sub Total', 'Total Bill Amount', 'Authorized Signatory', '50200012345678']
  expect(ending.map((text) => sheets.findIndex((sheet) => sheet.includes(text)))).toEqual([1, 1, 1, 1])
})
