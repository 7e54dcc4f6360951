/** A business with 300 folders, and a new one. */
import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { bench, describe } from 'vitest'
import { createDoctypes, type FolderRow, newBusiness } from '..'
import { sampleBusiness } from '../testing/business'

const library = createDoctypes()
const businessId = 42

describe('roots and sub-folders of a business with 300 folders', () => {
  const ids = Array.from({ length: 300 }, (_, index) => `folder${index}`)
  const { bsettings } = sampleBusiness({ folders: Object.fromEntries(ids.map((id) => [id, {}])), mayChange: true })
  const container = { id: 'erp', type: 'folderContainer', enabled: true, subFolders: ids.filter((_, index) => index % 10 === 0) }
  bsettings!.folders.folderContainer = { [businessId]: { erp: container } }
  const ask = library.queryDoctype({ businessId, bsettings: Object.freeze(bsettings) })
  const folders = Object.values(bsettings!.folders.folder[businessId] as Record<string, FolderRow>)
  bench('asked of the folders doctype', () => {
    ask('folders', [{ availableRootFolders: 1 }])
    ask('folders', [{ availableSubFolders: 1 }], [{ folderId: 'erp' }])
  })
  bench('a plain filter over the same list', () => {
    folders.filter(({ id, enabled }) => enabled === true && container.subFolders.includes(id ?? ''))
  })
})

describe('the menu of a folder', () => {
  const ask = library.queryDoctype(newBusinessArgs())
  bench('appMenu', () => {
    ask('leaves', [{ appMenu: 1 }])
  })
  bench('permittedTxns alone', () => {
    ask('leaves', [{ permittedTxns: 1 }])
  })
})

describe('a new business', () => {
  const make = () => newBusiness(library, { businessId })({ name: 'North Gate', untilYear: 2027 })
  const made = make()
  bench('newBusiness', () => {
    make()
  })
  bench('structuredClone of its answer', () => {
    structuredClone(made)
  })
})
