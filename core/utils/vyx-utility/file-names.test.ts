import { expect, test } from 'vitest'
import { savedName } from './file-names'

test.each([
  ['Letter', 'scan.pdf', 'Letter.pdf'],
  ['Letter.PDF', 'scan.pdf', 'Letter.PDF'],
  ['Rev. 2', 'Plan.Final.xlsx', 'Rev. 2.xlsx'],
  ['Letter', 'README', 'Letter'],
  ['scan.pdf', undefined, 'scan.pdf'],
])('%s of %s is saved as %s', (name, fileName, saved) => {
  expect(savedName(name, fileName)).toBe(saved)
})
