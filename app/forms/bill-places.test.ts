import { expect, it } from 'vitest'
import { billPlaces } from './bill-places'

const types: Record<string, string> = { t: 'text', n: 'number', T: 'number', r: 'recordset' }

/** What stands in each line of the two columns. */
function lines(letters: string) {
  const fields = [...letters].map((letter, at) => ({ id: `${at}`, type: types[letter], isTotal: letter === 'T' }))
  const placed = [...billPlaces(fields, ({ isTotal }) => isTotal === true)].sort(([, one], [, other]) => one.order - other.order)
  const found: string[] = []
  let isLeft = true
  for (const [{ id }, { column }] of placed) {
    if (isLeft || column === 1) found.push(id!)
    else found[found.length - 1] += ` ${id}`
    isLeft = !(isLeft || column === 1)
  }
  return found
}

it('figures are read downwards, and all other fields line by line', () => {
  expect(lines('ttt')).toEqual(['0 1', '2'])
  expect(lines('tnnt')).toEqual(['0 1', '2 3'])
  expect(lines('tnnnnntt')).toEqual(['0', '1 4', '2 5', '3', '6 7'])
  expect(lines('nnnnTnnnt')).toEqual(['0 5', '1 6', '2 7', '3', '4', '8'])
})

it('the sums of a list stand in the right column, and a single figure further below among its neighbours', () => {
  const columns = (letters: string) => {
    const fields = [...letters].map((letter, at) => ({ id: `${at}`, type: types[letter] }))
    return [...billPlaces(fields, () => false).values()].map(({ column }) => column ?? '-').join('')
  }
  expect(columns('rnnnnt')).toBe('-22221')
  expect(columns('rnt')).toBe('-21')
  expect(columns('rtntnn')).toBe('----22')
})
