import { openForm, picked } from 'core/brxl/testing/open-form'
import { vyxReportsCore } from 'core/utils/vyx-reports-core'
import { describe, expect, it, vi } from 'vitest'
import { av } from './av'

it('offers the shifts of the chosen site', () => {
  const shift = (site: string, shiftCode: string) => ({ locationCode: { id: site }, shiftCode })
  const customerId = picked({
    locationItems: [{ locationCode: 'gate' }, { locationCode: 'yard' }],
    shiftItems: [shift('gate', 'day'), shift('yard', 'night')],
  })
  const options = (id: string, locationCode?: object) => openForm('AV', { customerId, locationCode }).field(id).source?.data
  expect(options('locationCode')).toMatchObject([{ id: 'gate' }, { id: 'yard' }])
  expect(options('shiftCode', { id: 'yard' })).toMatchObject([{ id: 'night' }])
  expect(options('shiftCode')).toEqual([])
})

describe('the report', () => {
  const timestamp = '2017-07-04T04:30:00.000Z'
  const rows = {
    header: [
      { id: 'guard', label: 'Guard' },
      { id: 'status', label: 'Status' },
      { id: 'site', label: 'Site' },
    ],
    data: [
      { guard: 'Ravi & Co', status: 'approved', site: 'gate', timestamp },
      { guard: 'Asha', status: 'applied', timestamp },
    ],
  }
  const drawn = (role: string, answer: unknown = rows, date?: string) => {
    const env = { role: [role], timezone: '+05:30', employeeName: 'Ravi' }
    const config = { ...av().listReportsConfig[0].value, ...(date && { date }) }
    return vyxReportsCore.getReportHtml({ config, rows: answer, ctrlParams: { offset: 0, limit: 100 }, env } as never).reportBody
  }
  const cells = (page: string) =>
    [...page.matchAll(/<td style="border[^>]*>(.*?)<\/td>/g)].map(([, content]) => content.replace(/<[^>]*>/g, ''))

  it('shows a guard when he proved his presence, and whether it counts', () => {
    expect(cells(drawn('guard'))).toEqual(['10:00', '✔ approved', '10:00', '✖ applied'])
  })

  it('shows everybody else the columns of the answer', () => {
    expect(cells(drawn('admin'))).toEqual(['Ravi &amp; Co', 'approved', 'gate', 'Asha', 'applied', ''])
    expect(cells(drawn('admin', {}))).toEqual([])
  })

  it('is headed by the chosen day, or today', () => {
    vi.useFakeTimers({ now: new Date('2017-07-05T20:00:00.000Z') })
    expect(drawn('admin', rows, '2017-07-03T18:30:00.000Z')).toMatch(/Date - 04 Jul 2017<br>Day - Tuesday/)
    expect(drawn('admin')).toMatch(/Date - 06 Jul 2017<br>Day - Thursday/)
    vi.useRealTimers()
  })
})
