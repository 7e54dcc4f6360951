import { describe, expect, it, vi } from 'vitest'
import { vyxUtility } from '.'

const {
  constructObject,
  deleteObjectByPath,
  deletePathFromObject,
  getFalsyValuePaths,
  getObjectValueByKey,
  getPathTokens,
  objectToPaths,
  objectToPathsMakeCols,
  pathsToObject,
  removeFalsyValues,
  setObjectValueByKey,
} = vyxUtility

describe('getPathTokens', () => {
  it.each([
    ['attributes.customFields.employeeId[0].name', ['attributes', 'customFields', 'employeeId', '0', 'name']],
    ['route[0][1]', ['route', '0', '1']],
    ['items[row.index]', ['items', 'row.index']],
    ['a[b[0]].c', ['a', 'b[0]', 'c']],
    ['items["a.b"]', ['items', '"a.b"']],
    ['[0]', ['', '0']],
    ['a..b', ['a', '', 'b']],
    ['', ['']],
    ['a[0.b', ['a', '0.b']],
    ['a].b', ['a]', 'b']],
    ['a[0]x[1].b', ['a', '0', '1', 'b']],
  ])('%s', (path, tokens) => expect(getPathTokens(path)).toEqual(tokens))

  it('logs and refuses a missing path', () => {
    const logged = vi.spyOn(console, 'log').mockReturnValue()
    expect(() => getPathTokens(null as unknown as string)).toThrow(/^Path is null$/)
    expect(logged.mock.calls[0][0]).toContain('getPathTokens')
    logged.mockRestore()
  })
})

describe('getObjectValueByKey', () => {
  const row = { route: [[77.1, 28.6]], name: 'Asha', joined: new Date(0), none: null, lines: [{ qty: 4 }] }

  it.each([
    ['route[0][1]', 28.6],
    ['lines.0.qty', 4],
    [['lines', 0, 'qty'], 4],
    ['none.deeper', null],
    ['missing.deeper', undefined],
    ['name.length', undefined],
    ['lines.length', undefined],
    ['joined.getTime', undefined],
    ['constructor', undefined],
    ['__proto__.toString', undefined],
    ['toString', undefined],
  ])('%s', (path, value) => expect(getObjectValueByKey(row, path)).toBe(value))

  it('gives the value itself without a path, and null at a path of another kind', () => {
    for (const path of [undefined, null, '', []]) expect(getObjectValueByKey(row, path)).toBe(row)
    expect(getObjectValueByKey(row, 5 as unknown as string)).toBeNull()
  })
})

describe('setObjectValueByKey', () => {
  it('makes objects for missing steps', () => {
    const row = {}
    expect(setObjectValueByKey(row, 'lines[0].qty', 5)).toBe(5)
    expect(row).toEqual({ lines: { 0: { qty: 5 } } })
  })

  it('lets the holders of a list or an object see the new content', () => {
    const lines = [1, 2, 3]
    const address = { city: 'Pune', pin: 1 }
    const row = { lines, address }
    setObjectValueByKey(row, 'lines', [9])
    setObjectValueByKey(row, 'address', { city: 'Agra' })
    expect([lines, address]).toEqual([[9], { city: 'Agra' }])
    expect(row.lines).toBe(lines)
    expect(row.address).toBe(address)
  })

  it('keeps the content when the new object is the old one behind a wrapper', () => {
    const row = { address: { city: 'Pune' } }
    setObjectValueByKey(row, 'address', new Proxy(row.address, {}))
    expect(row.address).toEqual({ city: 'Pune' })
  })

  it('puts a date in the place of an object', () => {
    const day = new Date(0)
    const row = { at: { year: 1970 } as unknown }
    setObjectValueByKey(row, 'at', day)
    expect(row.at).toBe(day)
  })

  it.each(['name.first', 'joined.year', 'lines.length', 'lines.first', 'lines[1000000]', '__proto__.admin', 'constructor.prototype.admin'])(
    'writes nothing at %s',
    (path) => {
      const row = { name: 'Asha', joined: new Date(0), lines: [1] }
      setObjectValueByKey(row, path, true)
      expect(row).toEqual({ name: 'Asha', joined: new Date(0), lines: [1] })
      expect(({} as Record<string, unknown>).admin).toBeUndefined()
    },
  )
})

describe('deleting', () => {
  const made = () => ({ lines: ['a', 'b', 'c'], none: null, site: { city: 'Pune' } }) as Record<string, unknown>

  it.each([
    ['lines.1', { ...made(), lines: ['a', 'c'] }],
    [['lines', 1], { ...made(), lines: ['a', 'c'] }],
    ['lines[1]', made()],
    ['lines.length', made()],
    ['none', made()],
    ['site.city', { ...made(), site: {} }],
    ['missing.city', made()],
  ])('deleteObjectByPath at %s', (path, left) => expect(deleteObjectByPath(made(), path)).toEqual(left))

  it('deletePathFromObject empties a position and keeps the length', () => {
    const row = deletePathFromObject(made(), 'lines[1]')
    expect(JSON.stringify(row.lines)).toBe('["a",null,"c"]')
    expect('none' in deletePathFromObject(made(), 'none')).toBe(false)
  })
})

it('constructObject copies only the named places', () => {
  const source = { id: 1, attributes: { a: 2, b: 3 } }
  expect(constructObject(source, ['id', 'attributes.b', 'site.city'])).toEqual({ id: 1, attributes: { b: 3 }, site: {} })
})

describe('flat path maps', () => {
  const date = new Date(0)

  it.each([
    [{ route: [[77.1, 28.6]] }, { 'route[0][0]': 77.1, 'route[0][1]': 28.6 }],
    [
      { a: [], b: { c: null }, d: date },
      { a: [], 'b.c': null, d: date },
    ],
    [[{ name: 'x' }, [5]], { '0.name': 'x', '1[0]': 5 }],
    [{}, { '': {} }],
    [5, { '': 5 }],
  ])('objectToPaths of %j', (value, map) => expect(objectToPaths(value)).toEqual(map))

  it.each([
    [{ 'lines[0].qty': 5, 'lines[1].qty': 6 }, { lines: [{ qty: 5 }, { qty: 6 }] }],
    [{ 'route[0][1]': 28.6, 'route[0][0]': 77.1 }, { route: [[77.1, 28.6]] }],
    [{ 'items[-1]': null }, { items: [] }],
    [{ 'site.items[-1]': null, 'site.name': 'x' }, { site: { items: [], name: 'x' } }],
    [{ name: 'x', 'name.first': 'y' }, { name: 'x' }],
    [{ 'constructor.prototype.admin': true }, {}],
  ])('pathsToObject of %j', (map, value) => {
    expect(pathsToObject(map)).toEqual(value)
    expect(({} as Record<string, unknown>).admin).toBeUndefined()
  })

  it('objectToPathsMakeCols adds a column for each member of like records', () => {
    expect(
      objectToPathsMakeCols({
        lines: [
          { qty: 1, at: 'x' },
          { at: 'y', qty: 2 },
        ],
        mixed: [{ a: 1 }, { b: 2 }],
      }),
    ).toEqual({
      'lines.at': ['x', 'y'],
      'lines.qty': [1, 2],
      'lines[0].qty': 1,
      'lines[0].at': 'x',
      'lines[1].at': 'y',
      'lines[1].qty': 2,
      'mixed[0].a': 1,
      'mixed[1].b': 2,
    })
  })
})

it('false leaves are found and taken out with what is empty without them', () => {
  const value = { a: { 'x.y': false }, b: 0, c: [false], d: [false, 1] }
  expect(getFalsyValuePaths(value)).toEqual({ 'a.x.y': false, 'c.0': false, 'd.0': false })
  expect(removeFalsyValues(value)).toBe(value)
  expect(JSON.stringify(value)).toBe('{"b":0,"d":[null,1]}')
})
