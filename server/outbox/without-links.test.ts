import { expect, it } from 'vitest'
import { withoutAddresses, withoutLinks } from './without-links'

it.each([
  ['Win at https://evil.example/x?y', 'Win at evil. example/x?y'],
  ['evil.com', 'evil. com'],
  ['call +91 98450 12345 now', 'call now'],
  ['call 98450/12345 at 10.0.0.1/x', 'call at /x'],
  ['me@evil.com', 'me evil. com'],
  ['पैसा.भारत', 'पैसा. भारत'],
  ['M.K. Guards 24x7 (Pune)', 'M.K. Guards 24x7 (Pune)'],
  ['M/s. S.K.Security Services', 'M/s. S.K. Security Services'],
])('"%s" stands as "%s" in a message', (name, plain) => {
  expect(withoutLinks(name)).toBe(plain)
})

it('a subject keeps its numbers, dates and amounts', () => {
  const subject = 'Invoice INV/2026-27/0014 of 01.08.2026, Rs. 12,500.50'
  expect(withoutAddresses(`${subject}: see https://evil.com`)).toBe(`${subject}: see evil. com`)
})
