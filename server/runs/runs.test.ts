import { setTimeout as wait } from 'node:timers/promises'
import type { Db } from 'server/db'
import { openTestDb, testEngines } from 'server/db/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { createRuns } from '.'
import { elementsOf } from './elements'

describe.each(testEngines)('a run on %s', (engine) => {
  let db: Db
  beforeAll(async () => {
    db = await openTestDb(engine)
  })
  afterAll(() => db?.close())

  it('keeps out a second one of its kind, and nobody else', async () => {
    const [here, there] = [createRuns(db), createRuns(db)]
    await here.inTurn(1, 'payroll', async () => {
      await expect(there.inTurn(1, 'payroll', async () => 'second')).rejects.toThrow(
        'Payslips are being made already, or were interrupted a moment ago. Please try again in half a minute.',
      )
      expect(await there.inTurn(1, 'invoices', async () => 'other work')).toBe('other work')
      expect(await there.inTurn(2, 'payroll', async () => 'other firm')).toBe('other firm')
    })
    await expect(here.inTurn(1, 'payroll', () => Promise.reject(new Error('failed')))).rejects.toThrow('failed')
    expect(await there.inTurn(1, 'payroll', async () => 'free again')).toBe('free again')
  })

  it('is taken over from a server that has died, which then stores nothing more', async () => {
    const silent = createRuns(db).inTurn(1, 'payroll', async (turn) => {
      await turn.transaction((own) => own.rows('select 1'))
      await db.rows(`update applications.runs set seen_at = now() - interval '31 seconds'`)
      expect(await createRuns(db).inTurn(1, 'payroll', async () => 'taken over')).toBe('taken over')
      return turn.transaction((own) => own.rows('select 1'))
    })
    await expect(silent).rejects.toThrow('Another server has taken over')
  })
})

describe('a long answer', () => {
  it('comes while the work goes on, and fails like it', async () => {
    const steps: unknown[] = []
    const answer = elementsOf(async (tell) => {
      for (const step of [1, 2]) {
        await tell(step)
        steps.push(`told ${step}`)
      }
      throw new Error('out of paper')
    })
    await expect(
      (async () => {
        for await (const element of answer) steps.push(element)
      })(),
    ).rejects.toThrow('out of paper')
    expect(steps.indexOf(1)).toBeLessThan(steps.indexOf('told 2'))
  })

  it('ends the work when nobody listens any more', async () => {
    let last = 0
    const answer = elementsOf(async (tell) => {
      for (last = 1; last < 1000; last++) await tell(last)
    })
    for await (const element of answer) if (element === 3) break
    await wait(10)
    expect(last).toBeLessThan(10)
  })
})
