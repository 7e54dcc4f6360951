import { expect, it } from 'vitest'
import { withoutLinks } from './without-links'

it.each([
  ['Win at https://evil.example/x?y', 'Win at evil example x?y'],
  ['evil.com', 'evil com'],
  ['call +91 98450 12345 now', 'call now'],
  ['me@evil.com', 'me evil com'],
  ['M.K. Guards 24x7 (Pune)', 'M.K. Guards 24x7 (Pune)'],
])('"%s" stands as "%s" in a message', (name, plain) => {
  expect(withoutLinks(name)).toBe(plain)
})
