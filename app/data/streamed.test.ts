import { expect, test } from 'vitest'
import { createListReader } from './streamed'

const guard = { id: 7, name: 'x","index":"999', note: 'a \\ and "}]," in it\n[{', list: [[1], { deep: {} }] }
const elements = [{ index: '3' }, guard, null, 12.5, 'a, "text"', [], true, { status: 'ok' }]

test.each([1, 2, 7, 10_000])('a list that comes in parts of %i characters is the same list', (size) => {
  const text = `[${elements.map((element) => JSON.stringify(element, null, 1)).join(' ,\n')}]\n`
  const read: unknown[] = []
  const list = createListReader((element) => read.push(element))
  for (let at = 0; at < text.length; at += size) list.read(text.slice(at, at + size))
  expect(read).toEqual(elements)
  expect(list.isOver).toBe(true)
})

test('a record is there as soon as it is complete, and a list that broke off is not over', () => {
  const read: unknown[] = []
  const list = createListReader((element) => read.push(element))
  list.read('[{"index":"40"}')
  expect(read).toEqual([{ index: '40' }])
  list.read(',\n{"index":"1')
  expect(read).toHaveLength(1)
  expect(list.isOver).toBe(false)
  list.read('0"}]')
  expect(read).toEqual([{ index: '40' }, { index: '10' }])
})
