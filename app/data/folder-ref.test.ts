import { expect, test } from 'vitest'
import { folderRef, listName } from './folder-ref'

test.each([
  ['allocation', undefined, { doctypeId: 'allocation', shared: false }, 'allocationList'],
  ['allocation', 12, { doctypeId: 'allocation', businessId: 12, shared: true }, 'allocation__12List'],
  ['allocation__12', undefined, { doctypeId: 'allocation', businessId: 12, shared: true }, 'allocation__12List'],
  ['a__b__7', null, { doctypeId: 'a__b', businessId: 7, shared: true }, 'a__b__7List'],
  ['my__folder', '', { doctypeId: 'my__folder', shared: false }, 'my__folderList'],
])('%s with %s', (doctypeId, targetBusinessId, ref, name) => {
  expect(folderRef(doctypeId, targetBusinessId)).toEqual(ref)
  expect(listName(folderRef(doctypeId, targetBusinessId))).toBe(name)
})
