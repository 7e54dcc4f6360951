import { expect, it } from 'vitest'
import { appSettings } from './app-settings'

const full = { label: 'Leaves', canDisable: true, allowOfflineOperation: true, folderType: 'local' }

it.each([
  ['own folder', full, 'leaves', false, ['enabled', 'enableOfflineOperation', 'folderProperties', 'customFields', 'txns', 'shared-folder']],
  ['shared folder', full, 'leaves', true, ['enabled', 'txns', 'shared-folder']],
  ['folder without rights of its own', {}, 'leaves', false, ['folderProperties', 'txns', 'shared-folder']],
  ['no folder', full, '', false, ['shared-folder']],
])('%s', (_name, currentFolderRow, doctypeId, shared, expected) => {
  const entries = appSettings({ businessId: 42, shared })({ doctypeId }, { currentFolderRow })
  expect(entries.map(({ id }) => id)).toEqual(expected)
})

it('switches the folder in the settings of the business that is worked in', () => {
  const [enabled] = appSettings({ businessId: 42 })({ doctypeId: 'leaves' }, { currentFolderRow: full })
  expect(enabled.path).toBe('folders.folder[42].leaves.enabled')
})
