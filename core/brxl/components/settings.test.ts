import type { DoctypeArgs } from 'core/lib/vyx-doctypes'
import { expect, it } from 'vitest'
import { keptPerSettings } from './settings'

it('keeps answers for a frozen version of the settings, apart for each business and question', () => {
  const kept = keptPerSettings<object>()
  const ask = (bsettings: DoctypeArgs['bsettings'], businessId = 1, key = 'fields') => kept({ businessId, bsettings }, key, () => ({}))
  const version = Object.freeze({ folders: {} })
  const answer = ask(version)
  expect(ask(version)).toBe(answer)
  for (const other of [ask(version, 2), ask(version, 1, 'txns'), ask(Object.freeze({ folders: {} }))]) expect(other).not.toBe(answer)

  const changing = { folders: {} }
  expect(ask(changing)).not.toBe(ask(changing))
})
