import { expect, test } from 'vitest'
import { perApp } from './per-app'
import { createServices } from './services'

test('each running app has one service of its own', () => {
  const useCounter = perApp(() => ({ count: 0 }))
  const [mine, other] = [createServices(), createServices()]
  useCounter(mine).count += 1
  expect(useCounter(mine).count).toBe(1)
  expect(useCounter(other).count).toBe(0)
})
