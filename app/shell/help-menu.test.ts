import { expect, test } from 'vitest'
import { createHelpMenu } from './help-menu'

test('one header at a time shows its entries', () => {
  const menu = createHelpMenu()
  const [a, a1, b, b1, a2] = [
    { id: 'a' },
    { id: 'a1', parent: 'a' },
    { id: 'b' },
    { id: 'b1', parent: 'b' },
    { id: 'a2', parent: 'a' },
  ].map((entry) => ({ ...entry, text: entry.id }))
  const visible = () => menu.menuList.filter(menu.isVisible).map(({ text }) => text)

  menu.add([{ id: 'early', parent: 'b', text: 'early' }, a!, a1!, b!, b1!, a2!, { id: 'lost', parent: 'c', text: 'lost' }])
  expect(menu.menuList).toEqual([a, a1, a2, b, b1])
  expect(visible()).toEqual(['a', 'b'])
  expect(menu.handleMenuClick(a!)).toBe(false)
  expect(visible()).toEqual(['a', 'a1', 'a2', 'b'])
  menu.handleMenuClick(b!)
  expect(visible()).toEqual(['a', 'b', 'b1'])
  expect(menu.handleMenuClick(b1!)).toBe(true)
  menu.handleMenuClick(b!)
  expect(visible()).toEqual(['a', 'b'])
  menu.add('no list' as never)
  expect(menu.isEmpty()).toBe(false)
  menu.add([])
  expect(menu.isEmpty()).toBe(true)
})
