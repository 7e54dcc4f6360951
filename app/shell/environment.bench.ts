import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { businessId, newBusinessArgs } from 'core/brxl/testing/new-business'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { bench, describe } from 'vitest'

const { bsettings, env } = newBusinessArgs()
const own = Object.values(bsettings!.folders!.folder!)[0] as Record<string, object>
const more = Array.from({ length: 300 }, (_, index) => [`own${index}`, { ...own.contracts, id: `own${index}`, label: `Own ${index}` }])
const folders = { ...bsettings!.folders, folder: { [businessId]: { ...own, ...Object.fromEntries(more) } } }
const text = JSON.stringify({ result: [{ id: businessId, bsettings: { ...bsettings, folders } }], rowCount: 1 })

describe(`settings of ${(text.length / 1e6).toFixed(1)} MB`, () => {
  bench('from text to home tiles', async () => {
    const http = answering({ '/shells/list': { result: [{ id: 5, env: { ...env, businessId } }], rowCount: 1 } })
    const { post } = http
    http.post = (route, body) => (route === '/shells/business-env-list' ? Promise.resolve(JSON.parse(text)) : post(route, body))
    const { vyxShell } = createServices({ http })
    await vyxShell.loadEnvironment()
    vyxShell.getRootEntries().forEach(({ id }) => vyxShell.getEntriesIn(id).forEach((entry) => vyxShell.getFolderIconPath(entry.id)))
  })

  bench('JSON.parse', () => {
    JSON.parse(text)
  })
})

const http = answering({
  '/shells/list': { result: [{ id: 5, env: { ...env, businessId } }], rowCount: 1 },
  '/shells/business-env-list': { result: [{ id: businessId, bsettings }], rowCount: 1 },
})
const { vyxShell, vyxDoctypeService } = createServices({ http })
await vyxShell.loadEnvironment()

function openFolder() {
  const doctypes = vyxDoctypeService.forBusiness(businessId)
  const fields = doctypes.ask<FieldDef[]>('employees', 'fields', { selTxn: 'edit' })!
  const { customField } = doctypes.compiledFolder('employees', 'edit')
  doctypes.evaluateFields('employees', fields, { row: { attributes: { customFields: {} } }, transpiledFns: customField, selTxn: 'edit' })
}

describe('opening a record of a folder', () => {
  bench('for the second time', openFolder)

  bench('for the first time', () => {
    vyxShell.updateBsettings(businessId, { ...vyxShell.getBsettings() })
    openFolder()
  })
})
