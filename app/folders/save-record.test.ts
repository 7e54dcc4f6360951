import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { RequestError } from 'app/data/http'
import { startPhone } from 'app/testing/phone'
import { startApp } from 'app/testing/start-app'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { expect, test, vi } from 'vitest'
import { type SavedForm, saveRecord } from './save-record'

type Values = Record<string, unknown>

const record = (name: string, customFields: Values = {}) => ({ name, attributes: { customFields } })

type Fate = 'lost' | 'lost behind a gateway' | 'refused' | 'answered'

const newForm = (context: string, userInput: Values): SavedForm => ({
  context,
  isNew: context === 'create',
  fields: [],
  record: userInput,
  changes: () => structuredClone(userInput),
})

/** A server that stores a record once under its `reqId`; `fates` decide what becomes of the next answers. */
function startServer(...fates: Fate[]) {
  const stored: { reqId?: number; txnId: string; id: unknown; userInput: Values }[] = []
  const apply = (body: (typeof stored)[number]) => {
    const fate = fates.shift()
    if (fate === 'refused') throw new RequestError('Not now.', 422)
    if (!body.reqId || !stored.some(({ reqId }) => reqId === body.reqId)) stored.push(body)
    if (fate === 'lost') throw new RequestError('No network connection')
    if (fate === 'lost behind a gateway') throw new RequestError('Bad gateway', 502)
    return [{ id: 9, ...body.userInput }]
  }
  const place = { type: 'FeatureCollection', features: [{ properties: {} }] }
  return { stored, answers: { '/txn/apply': apply, '/nominatim/search': [place] } }
}

async function start(doctypeId: string, ...fates: Fate[]) {
  const { stored, answers } = startServer(...fates)
  const { services, asked } = await startApp({ answers })
  return { folder: folderService(services, folderRef(doctypeId)), form: newForm, stored, asked }
}

test('after a lost answer the first record is sent again, and what changed since follows as an edit', async () => {
  const { folder, form, stored } = await start('holidays', 'lost', 'lost')
  const typed = record('Diwali', { days: 1, place: 'Pune' })
  const open = form('create', typed)
  await expect(saveRecord(folder, open)).rejects.toThrow('No network connection')
  await expect(saveRecord(folder, open)).rejects.toThrow('No network connection')
  typed.name = 'Diwali and Puja'
  typed.attributes.customFields = { days: 2 }
  await saveRecord(folder, open)
  expect(stored.map(({ txnId, id, userInput }) => ({ txnId, id, userInput }))).toEqual([
    { txnId: 'create', id: null, userInput: record('Diwali', { days: 1, place: 'Pune' }) },
    { txnId: 'edit', id: 9, userInput: record('Diwali and Puja', { days: 2, place: null }) },
  ])
})

test('a colleague who has added lines to the new record meanwhile keeps them', async () => {
  const { folder, form, stored } = await start('partners', 'lost', 'answered', 'lost')
  const sites = (locationCode: string) => ({ locationItems: [{ locationCode }] })
  const typed = record('Mill', sites('Gate'))
  const open = { ...form('create', typed), fields: [{ path: 'attributes.customFields.locationItems', type: 'recordset' }] }
  await expect(saveRecord(folder, open)).rejects.toThrow('No network connection')
  typed.attributes.customFields = sites('Yard')
  await expect(saveRecord(folder, open)).rejects.toThrow('No network connection')
  typed.attributes.customFields = sites('Dock')
  await saveRecord(folder, open)
  const values = (site: string) => ({ attributes: { customFields: sites(site) } })
  expect(stored.slice(1).map(({ userInput }) => userInput)).toEqual([
    { ...values('Yard'), before: values('Gate') },
    { ...values('Dock'), before: { ...values('Gate'), unanswered: [values('Yard')] } },
  ])
})

test('who corrects what several records get tells what was sent before and never answered', async () => {
  const { folder, form, stored } = await start('contracts', 'lost')
  const typed = { ...record('Yearly', { contractItems: [{ qty: 2 }] }), id: [7, 8] }
  const open = form('edit', typed)
  await expect(saveRecord(folder, open)).rejects.toThrow('No network connection')
  const sent = structuredClone(typed)
  typed.attributes.customFields = { contractItems: [{ qty: 3 }] }
  await saveRecord(folder, open)
  expect(stored[1]!.userInput).toEqual({ ...typed, before: { unanswered: [sent] } })
})

test('a refused record is sent anew, and another form makes another record', async () => {
  const { folder, form, stored } = await start('holidays', 'refused')
  const typed = record('Diwali')
  const open = form('create', typed)
  await expect(saveRecord(folder, open)).rejects.toThrow('Not now.')
  typed.name = 'Holi'
  await saveRecord(folder, open)
  await saveRecord(folder, form('create', typed))
  expect(stored.map(({ userInput }) => userInput.name)).toEqual(['Holi', 'Holi'])
})

test('when a gateway answers for a server that is gone, the record may be stored', async () => {
  const { folder, form, stored } = await start('holidays', 'lost behind a gateway')
  const open = form('create', record('Diwali'))
  await expect(saveRecord(folder, open)).rejects.toThrow('Bad gateway')
  await saveRecord(folder, open)
  expect(stored).toHaveLength(1)
})

test.each<[string, string, { isOnline?: boolean; fate?: Fate }, string]>([
  ['without a connection', 'SVR', { isOnline: false }, 'kept'],
  ['with one', 'SVR', {}, 'stored'],
  ['with one on which nothing comes back', 'SVR', { fate: 'lost' }, 'kept'],
  ['that the server refuses', 'SVR', { fate: 'refused' }, 'Not now.'],
  ['in a folder without the switch', 'leaves', { fate: 'lost' }, 'No network connection'],
  ['that proves who is there now', 'AV', { fate: 'lost' }, 'No network connection'],
])('on a phone a new record %s', async (_name, doctypeId, { isOnline = true, fate = 'answered' }, outcome) => {
  const { answers, stored } = startServer(fate)
  const { files, phone, services } = await startPhone({ answers })
  phone.isOnline = isOnline
  const notice = vi.spyOn(services.dialogs, 'showNotice')
  const folder = folderService(services, folderRef(doctypeId))
  const saving = saveRecord(folder, newForm('create', record('Gate 4'))).then(
    (rows) => (rows.length > 0 ? 'stored' : 'kept'),
    ({ message }) => message,
  )
  expect(await saving).toBe(outcome)
  expect(notice.mock.calls).toEqual(outcome === 'kept' ? [['Saved on this phone. It is sent by itself.']] : [])
  if (outcome !== 'kept') return expect(files.size).toBe(0)
  phone.isOnline = true
  await services.vyxPendingtxnsService.syncTxns()
  expect(stored).toHaveLength(1)
  expect(files.size).toBe(0)
})

const auto = { features: [{ properties: { auto: true } }] }
const drawn = { features: [{ properties: { auto: false } }] }
const pune = { city: 'Pune', state: 'Maharashtra' }

test.each<[string, Values, Values, boolean]>([
  ['no place yet', pune, {}, true],
  ['another city', { ...pune, locationMarker: auto }, { city: 'Goa' }, true],
  ['another city, but a place that somebody drew', { ...pune, locationMarker: drawn }, { city: 'Goa' }, false],
  ['the same city', { ...pune, locationMarker: auto }, {}, false],
  ['no state', { city: 'Pune' }, {}, false],
])('an employee with %s', async (_name, stored, entered, isSearched) => {
  const { folder, asked } = await start('employees')
  const form = {
    context: 'edit',
    isNew: false,
    fields: [],
    record: { id: 3, ...record('Ravi', { ...stored, ...entered }) },
    changes: () => record('Ravi', { ...entered }),
  }
  await saveRecord(folder, form)
  expect(asked.filter(({ route }) => route === '/nominatim/search')).toHaveLength(isSearched ? 1 : 0)
  expect(Boolean(valuesOf(asked.at(-1)!.body.userInput).locationMarker)).toBe(isSearched)
})

test('sites in the same city share one search', async () => {
  const { folder, form, asked } = await start('partners')
  const sites = [pune, pune, { ...pune, city: 'Mumbai' }, { ...pune, location: drawn }]
  await saveRecord(folder, form('create', record('Mill', { locationItems: sites })))
  expect(asked.filter(({ route }) => route === '/nominatim/search')).toHaveLength(2)
  const sent = valuesOf(asked.at(-1)!.body.userInput).locationItems as Values[]
  expect(sent.map(({ location }) => Boolean(location))).toEqual([true, true, true, true])
  expect(sent[3]!.location).toEqual(drawn)
})
