import { expect, test } from 'vitest'
import { withChangesElsewhere } from './changes-elsewhere'

const options = (ids: string) => ids.split('').map((id) => ({ id }))

test.each([
  ['what both have added is kept', 'abx', 'ab', 'aby', 'abxy'],
  ['what was removed here stays away', 'b', 'ab', 'aby', 'by'],
  ['what both have added under one name is there once', 'abx', 'ab', 'abx', 'abx'],
])('%s', (_what, saved, opened, newest, expected) => {
  expect(withChangesElsewhere(options(saved), options(opened), options(newest))).toEqual(options(expected))
})

test('what only the colleague has changed or removed is as he left it, and the rest as it is here', () => {
  const option = (id: string, label: string) => ({ id, label })
  const opened = ['a', 'b', 'c'].map((id) => option(id, id))
  const newest = [option('a', 'theirs'), option('b', 'theirs')]
  expect(withChangesElsewhere([option('a', 'a'), option('b', 'ours'), option('c', 'c')], opened, newest)).toEqual([
    option('a', 'theirs'),
    option('b', 'ours'),
  ])
})
