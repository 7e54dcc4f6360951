import { expect, test } from 'vitest'
import { pauseRefusal } from './verification-pause'

const now = Date.parse('2027-01-04T10:00:00Z')
const minutesAgo = (minutes: number) => new Date(now - minutes * 60_000).toISOString()

test.each([
  [undefined, undefined],
  ['no time', undefined],
  [minutesAgo(10), ' Next AV can be submitted after 20 minutes !'],
  [minutesAgo(29.5), ' Next AV can be submitted after 1 minutes !'],
  [minutesAgo(29.6), undefined],
  [String(now - 60_000), ' Next AV can be submitted after 29 minutes !'],
  [minutesAgo(-1), 'Please correct date or time in your phone!'],
])('last verification %s', (last, refusal) => expect(pauseRefusal(last, now)).toBe(refusal))
