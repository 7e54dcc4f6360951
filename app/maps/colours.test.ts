import { expect, test } from 'vitest'
import { createColours, getColor, getColorHsl } from './colours'

const isRed = (colour: string) => {
  const [red, green, blue] = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16))
  return red! > 2 * Math.max(green!, blue!)
}

test('nobody is red who has not left his post, and people side by side differ', () => {
  const colourOf = createColours()
  const colours = Array.from({ length: 50 }, (_, id) => colourOf(id))
  const names = Array.from({ length: 500 }, (_, id) => getColor(`Ravi${id}`))
  expect([...colours, ...names].filter(isRed)).toEqual([])
  expect(new Set(colours).size).toBe(50)
  expect(colourOf(7)).toBe(colours[7])
})

test('a colour is the same one in parts', () => {
  const [hue, saturation, lightness] = getColorHsl('Ravi Kumar')
  const [red, green, blue] = getColor('Ravi Kumar')
    .match(/[\da-f]{2}/g)!
    .map((digits) => Number.parseInt(digits, 16) / 255)
  const [least, most] = [Math.min(red!, green!, blue!), Math.max(red!, green!, blue!)]
  expect((most + least) / 2).toBeCloseTo(lightness, 2)
  expect((most - least) / (most + least)).toBeCloseTo(saturation, 1)
  expect(hue).toBeGreaterThan(0)
  expect(getColorHsl('Asha')[0]).not.toBe(hue)
})
