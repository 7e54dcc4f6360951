import { expect, it } from 'vitest'
import { vyxUtility } from '.'

const { makeRules, patchJSLRule } = vyxUtility
const columns = ['name', 'attr', 'value']

it.each([
  [
    { obj: { employee: { name: 'ravi', age: 30 }, tags: ['red', 'Blue'], active: true } },
    'employee ( name ( ravi ) ) .\nemployee ( age ( 30 ) ) .\ntags ( red ) .\ntags ( "Blue" ) .\nactive ( true ) .\n',
  ],
  [{ obj: { a: { b: { c: 3.5 } } } }, 'a ( b ( c ( "3.5" ) )  ) .\n'],
  [
    { format: 'tuple', columns, obj: { emp: { ravi: { age: 30, address: { city: 'x' } } } } },
    'emp([ name( ravi ), attr( age ), value( 30 ) ]).\n emp([ name( ravi ), attr( address ), value( "[object]" ) ]).\n',
  ],
  [{ format: 'tuples', columns: ['value'], obj: { n: '' } }, 'n([ value( null ) ]).\n'],
  [{ format: 'list', obj: { emp: { ravi: { age: 30 } } } }, 'emp([ value0( ravi ), value1( age ), value2( 30 ) ]  ).\n'],
  [{ format: 'tupleJsl', columns, obj: { emp: { ravi: { age: 30 } } } }, [[{ emp: { name: 'ravi', attr: 'age', value: 30 } }]]],
  [{ format: 'xml', obj: {} }, undefined],
])('makeRules of %j', (request, facts) => expect(makeRules(request)).toEqual(facts))

it('makeRules has no path fact for a number in a list', () => {
  expect(() => makeRules({ obj: { tags: [5] } })).toThrow('cannot call makePaths with anything other than Object or String: 5')
})

it('patchJSLRule turns the leading mark of every text, on a copy unless told otherwise', () => {
  const rule = { '@a': ['@@x', 'y@', { b: '@z' }] }
  const patched = { '@a': ['$@x', 'y@', { b: '$z' }] }
  expect(patchJSLRule(rule)).toEqual(patched)
  expect(rule['@a'][0]).toBe('@@x')
  expect(patchJSLRule(rule, false)).toBe(rule)
  expect(rule).toEqual(patched)
})
