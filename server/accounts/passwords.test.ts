import { expect, it } from 'vitest'
import { hashPassword } from './passwords'

it('passwords of many people keep neither another firm waiting nor somebody who sets his own', async () => {
  const done: string[] = []
  const hash = async (name: string, businessId?: number) => {
    await hashPassword('secret-1', businessId ? { userId: businessId, businessId } : undefined)
    done.push(name)
  }
  const people = ['first', 'second', 'third', 'fourth'].map((name) => hash(name, 1))
  const other = hash('of another firm', 2)
  await hash('his own')
  expect(done).not.toContain('third')
  await Promise.all([...people, other])
  expect(done.filter((name) => name !== 'his own')).toEqual(['first', 'of another firm', 'second', 'third', 'fourth'])
})
