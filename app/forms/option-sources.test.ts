import { createServices, type Services } from 'app/services'
import { answering } from 'app/testing/answering'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { describe, expect, it, vi } from 'vitest'
import { getCurrentCats } from './option-sources'
import { createRecordForm } from './record-form'
import { testFolder, turn } from './testing'

const rows = [
  { id: 1, name: 'One' },
  { id: 2, name: 'Two' },
]

function openApp(
  answers: Record<string, unknown> = { '/txn/list': { result: rows, rowCount: 5 }, '/countries': { result: rows, rowCount: 2 } },
) {
  const http = answering(answers)
  const { doctypes } = testFolder('blank')
  const vyxShell = { getEnv: () => ({ businessId: 42, timezone: '+05:30' }) } as Services['vyxShell']
  const vyxDoctypeService = { forBusiness: () => doctypes } as unknown as Services['vyxDoctypeService']
  const { optionSources } = createServices({ http, vyxShell, vyxDoctypeService })
  return { optionSources, asked: http.asked, filters: () => http.asked.map(({ body }) => body.filters) }
}

const fromFolder = (source: FieldDef['source'], keys?: FieldDef): FieldDef => ({
  type: 'select',
  source: { service: 'vyxTrackingService', ...source },
  ...keys,
})

it('answers options of the definition, and fields without any, asking nobody', async () => {
  const { optionSources, asked } = openApp()
  const data = [{ id: 'a' }]
  expect(await optionSources.translateDataValues({ type: 'select', source: { id: 'x', data } })).toEqual(data)
  expect(await optionSources.translateDataValues({ type: 'categories', source: { url: '/countries' } })).toEqual([])
  expect(asked).toEqual([])
})

describe('what is asked', () => {
  const customer = { id: 3, name: 'A "quoted" name' }
  const form = createRecordForm({
    folder: testFolder('contracts'),
    row: { id: 1, attributes: { customFields: { customerId: [customer] } } },
  })
  const shared = {
    ...form,
    record: form.record,
    folder: { ...form.folder!, ref: { doctypeId: 'contracts', businessId: 17, shared: true } },
  }

  const cases: [string, FieldDef, typeof form | undefined, object][] = [
    [
      'a condition',
      fromFolder({ doctypeId: 'employees', filters: 'city == "Pune"' }),
      undefined,
      { brixel: 'city == "Pune"', doctypeId: 'employees' },
    ],
    [
      'a condition with values of the record',
      fromFolder({ doctypeId: 'employees', filters: 'name == {customerId[0].name}' }),
      form,
      { brixel: 'name == "A \\"quoted\\" name"', doctypeId: 'employees' },
    ],
    [
      'a map of states',
      fromFolder({ doctypeId: 'employees', filters: { status: { accepted: true, departed: true, left: false } } }),
      undefined,
      { status: ['accepted', 'departed'], doctypeId: 'employees' },
    ],
    ['a folder of another business', fromFolder({ doctypeId: 'partners__17' }), undefined, { doctypeId: 'partners', targetBusinessId: 17 }],
    [
      'a field that names the business',
      fromFolder({ doctypeId: 'partners' }, { absolute: true, targetBusinessId: 9 }),
      undefined,
      { doctypeId: 'partners', targetBusinessId: 9 },
    ],
    ['a form of a shared folder', fromFolder({ doctypeId: 'partners' }), shared, { doctypeId: 'partners', targetBusinessId: 17 }],
    ['an unknown service with a route', { type: 'select', source: { service: 'vyxNobody', url: '/txn/list' } }, undefined, {}],
  ]
  it.each(cases)('%s', async (_name, field, from, filters) => {
    const app = openApp()
    const before = structuredClone(field)
    expect(await app.optionSources.translateDataValues(field, from)).toHaveLength(2)
    expect(app.filters()).toEqual([filters])
    expect(field).toEqual(before)
  })
})

it('shares one list and one request, and says how much is missing', async () => {
  const { optionSources, asked } = openApp()
  const [one, other] = [1, 2].map(() => optionSources.listFor(fromFolder({ doctypeId: 'employees' })))
  expect(one!.isLoading).toBe(true)
  await turn()
  expect(one).toBe(other)
  expect([one!.options.length, one!.more, asked.length]).toEqual([2, 3, 1])
})

it('tells of a failure and asks again', async () => {
  const answers: Record<string, unknown> = {}
  const { optionSources } = openApp(answers)
  const list = optionSources.listFor({ type: 'select', source: { url: '/countries' } })
  await turn()
  expect(list.failure).toBe('There is nothing at this address.')
  answers['/countries'] = { result: rows, rowCount: 2 }
  await list.retry!()
  expect([list.failure, list.options.length]).toEqual([undefined, 2])
  await expect(optionSources.translateDataValues({ type: 'select', source: { service: 'vyxNobody' } })).rejects.toThrow(
    'Cannot decide the source',
  )
})

it('walks down a tree of categories', () => {
  const tree = [{ text: 'Guards', kids: [{ text: 'Armed' }] }, { text: 'Dogs' }]
  const level = (...path: string[]) => getCurrentCats(tree as { text: string }[], path, 'kids', 'text')?.map(({ text }) => text)
  expect([level(), level('Guards'), level('Guards', 'Lost'), level('Dogs')]).toEqual([['Guards', 'Dogs'], ['Armed'], ['Armed'], undefined])
})

it('drops a list some minutes after the last form that used it', async () => {
  const { optionSources, asked } = openApp({ '/countries': { result: rows, rowCount: 2 }, '/states': { result: rows, rowCount: 2 } })
  const at = (url: string): FieldDef => ({ type: 'select', source: { url } })
  vi.useFakeTimers({ toFake: ['Date'] })
  try {
    const release = optionSources.listFor(at('/countries')).use()
    const later = () => {
      vi.setSystemTime(Date.now() + 600_000)
      optionSources.listFor(at('/states'))
      optionSources.listFor(at('/countries'))
      return asked.filter(({ route }) => route === '/countries').length
    }
    expect(later()).toBe(1)
    release()
    expect(later()).toBe(2)
  } finally {
    vi.useRealTimers()
  }
})
