import { expect, test } from 'vitest'
import { withAddedElsewhere } from './added-options'

const options = (ids: string) => ids.split('').map((id) => ({ id }))

test.each([
  ['what both have added is kept', 'abx', 'ab', 'aby', 'abxy'],
  ['what was removed here stays away', 'b', 'ab', 'aby', 'by'],
  ['what both have added under one name is there once', 'abx', 'ab', 'abx', 'abx'],
])('%s', (_what, saved, opened, newest, expected) => {
  expect(withAddedElsewhere(options(saved), options(opened), options(newest))).toEqual(options(expected))
})
