import { afterEach, expect, test, vi } from 'vitest'
import { forwardClientReports } from './client-reports'

const before = { ...console }
afterEach(() => {
  Object.assign(console, before)
  vi.unstubAllGlobals()
})

test('the server hears the console and uncaught errors, until it does not answer', async () => {
  const written = vi.fn()
  Object.assign(console, { warn: written, error: written })
  const posted: Record<string, unknown>[] = []
  let answers = true
  vi.stubGlobal('fetch', async (_address: string, { body }: RequestInit) => {
    posted.push(JSON.parse(body as string))
    if (!answers) throw new TypeError('Failed to fetch')
  })
  const page = new EventTarget()
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
  const fail = () => page.dispatchEvent(Object.assign(new Event('error'), { message: 'x is not defined', lineno: 3 }))

  forwardClientReports('https://app.example')
  const circle: Record<string, unknown> = {}
  circle.self = circle
  console.warn('careful', 7)
  console.warn(circle)
  fail()
  expect(posted).toMatchObject([
    { warn: ['careful', 7], meta: { uid: 'anonymous' } },
    { exception: ['x is not defined', null, 3, null, 'undefined'] },
  ])
  expect(written.mock.calls).toEqual([['careful', 7], [circle]])

  answers = false
  fail()
  await vi.waitFor(() => expect(written).toHaveBeenLastCalledWith('Server Fault : Exception cannot be posted'))
  const count = posted.length
  fail()
  expect(posted).toHaveLength(count)
})
