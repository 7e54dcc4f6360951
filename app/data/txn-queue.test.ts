import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { describe, expect, test, vi } from 'vitest'
import { RequestError } from './http'
import type { TxnRequest } from './txn-queue'
import type { Row } from './vyx-rowset'

interface Posted {
  txnId: string
  id: unknown
  userInput: Row
  doctypeId: string
  targetBusinessId?: number
  reqId?: number
}

/** A server that stores everything but what `refuses` gives a reason for. */
function setUp(refuses: (txn: Posted) => string | undefined = () => undefined) {
  const stored = new Map<number, number>()
  let lastId = 100
  const apply = (batch: Posted[]) => {
    const message: object[] = []
    const rows = batch.map((txn) => {
      const err = refuses(txn)
      if (err) message.push({ title: txn.doctypeId, status: 'Failed', err })
      if (err) return null
      const id = txn.id ?? stored.get(txn.reqId!) ?? ++lastId
      if (txn.reqId && txn.txnId === 'create') stored.set(txn.reqId, id as number)
      return { ...txn.userInput, id }
    })
    return [...rows, { status: message.length ? 'error' : 'ok', message, notes: '' }]
  }
  const http = answering({ '/txn/apply': apply, '/txn/list': { result: [{ id: 7, hours: 1 }], rowCount: 1 } })
  const services = createServices({ http })
  vi.spyOn(services.dialogs, 'showStatusDetail').mockResolvedValue()
  vi.spyOn(services.dialogs, 'showAlert').mockResolvedValue()
  const { vyxTxnQueueService: queue } = services
  const add = (txnId: string, id: number | string, userInput: Row = {}, doctypeId = 'shifts') =>
    queue.addToTxnQueue({ txnId, id, userInput, doctypeId } as TxnRequest)
  const waiting = () => queue.getTxnQueue().map(({ txnId, id, userInput, state }) => ({ txnId, id, userInput, state }))
  return { services, http, queue, add, waiting, stored }
}

type Change = [txnId: string, id: number | string, userInput?: Row, doctypeId?: string]

describe('changes of one row join', () => {
  const cases: [string, made: Change[], sent: Change[]][] = [
    [
      'edits of different fields',
      [
        ['edit', 7, { a: 1 }],
        ['edit', 7, { b: 2 }],
      ],
      [['edit', 7, { a: 1, b: 2 }]],
    ],
    [
      'an edit of a new row',
      [
        ['create', 'new_1', { a: 1 }],
        ['edit', 'new_1', { a: 2 }],
      ],
      [['create', 'new_1', { a: 2 }]],
    ],
    [
      'a new row deleted again',
      [
        ['create', 'new_1'],
        ['delete', 'new_1'],
      ],
      [],
    ],
    [
      'an edited row deleted twice',
      [
        ['edit', 7, { a: 1 }],
        ['delete', 7],
        ['delete', 7],
      ],
      [
        ['edit', 7, { a: 1 }],
        ['delete', 7, {}],
      ],
    ],
    [
      'the same id elsewhere',
      [
        ['edit', 7],
        ['edit', 7, {}, 'sites'],
        ['edit', 7, {}, 'shifts__42'],
      ],
      Array(3).fill(['edit', 7, {}]),
    ],
  ]
  test.each(cases)('%s', (_name, made, sent) => {
    const { add, waiting } = setUp()
    for (const change of made) add(...change)
    expect(waiting().map(({ txnId, id, userInput }) => [txnId, id, userInput])).toEqual(sent)
  })
})

test('a later list takes the place of the earlier one, records join, and nothing clears', () => {
  const { add, waiting } = setUp()
  add('edit', 7, { lines: [{ a: 1, b: 2 }, { a: 3 }], range: { min: 1 }, site: [4] })
  add('edit', 7, { lines: [{ a: 5 }], range: { max: 2 }, site: null })
  expect(waiting()).toMatchObject([{ userInput: { lines: [{ a: 5 }], range: { min: 1, max: 2 }, site: null } }])
  expect(waiting()[0]!.userInput.lines).toEqual([{ a: 5 }])
})

test('changes of two open lists stay apart, and only those of the list that is left are dropped', async () => {
  const { services, queue, waiting } = setUp()
  const request = (userInput: Row) => ({ txnId: 'edit', id: 7, doctypeId: 'shifts', userInput })
  queue.putInTxnQueue(request({ a: 1 }), 'shiftsList')
  queue.putInTxnQueue(request({ b: 1, c: 1 }), 'shiftsList__2')
  queue.putInTxnQueue(request({ b: 2 }), 'shiftsList__2')
  expect(waiting().map(({ userInput }) => userInput)).toEqual([{ a: 1 }, { b: 2 }])
  vi.spyOn(services.dialogs, 'showChoice').mockResolvedValue(false)
  expect(await queue.askUserToSaveOrDiscardTxnQueue('shiftsList__2')).toBe(true)
  expect(waiting().map(({ userInput }) => userInput)).toEqual([{ a: 1 }])
  queue.putInTxnQueue(request({}), 'shiftsList')
  expect(queue.isEmpty()).toBe(true)
})

test('a save keeps what is refused with its reason and brings the rest into the lists of their businesses', async () => {
  const { services, http, queue, add, waiting } = setUp(({ userInput }) => (userInput.hours === 99 ? 'Too many hours.' : undefined))
  const { vyxRowset } = services
  const rowsOf = (name: string) => vyxRowset.arr(name)!.map((row) => [row?.id, row?.hours])
  for (const name of ['shiftsList', 'shifts__42List']) await vyxRowset.load({ name, url: '/txn/list', uniqueKey: 'id', insertPos: 'start' })

  add('edit', 7, { hours: 5 }, 'shifts__42')
  add('edit', 8, { hours: 99 })
  add('create', 'new_1', { hours: 3 })
  add('delete', 7)
  const { rows, refused } = await queue.processTxnQueue()

  expect(http.asked.filter(({ route }) => route === '/txn/apply')).toHaveLength(1)
  expect(rows.map((row) => row?.id ?? null)).toEqual([7, null, 101, 7])
  expect(refused).toMatchObject([{ id: 8, error: 'Too many hours.' }])
  expect(rowsOf('shiftsList')).toEqual([[101, 3]])
  expect(rowsOf('shifts__42List')).toEqual([[7, 5]])
  expect(waiting()).toMatchObject([{ id: 8, state: 'refused' }])

  add('edit', 8, { hours: 9 })
  expect((await queue.processTxnQueue()).refused).toEqual([])
  expect(queue.isEmpty()).toBe(true)
})

test('changes made during a save stay, and follow a new row to its id', async () => {
  const { queue, add, waiting, http } = setUp()
  const post = http.post
  http.post = (route, body) => {
    add('edit', 'new_1', { hours: 4 })
    http.post = post
    return post(route, body)
  }
  add('create', 'new_1', { hours: 3 })
  await queue.processTxnQueue()
  expect(waiting()).toEqual([{ txnId: 'edit', id: 101, userInput: { hours: 4 }, state: 'waiting' }])
  await queue.processTxnQueue()
  expect(http.asked.at(-1)!.body).toMatchObject([{ txnId: 'edit', id: 101 }])
})

test('a new record is stored once when its answer is lost, and later edits reach it', async () => {
  const { http, queue, add, stored } = setUp()
  const post = http.post
  add('create', 'new_1', { hours: 3 })
  http.post = async (route, body) => {
    await post(route, body)
    throw new RequestError('No network connection')
  }
  await expect(queue.processTxnQueue()).rejects.toThrow('No network connection')
  http.post = post
  add('edit', 'new_1', { hours: 4 })
  await queue.processTxnQueue()
  expect(stored.size).toBe(1)
  expect(http.asked.at(-1)!.body).toMatchObject([{ txnId: 'edit', id: 101, userInput: { hours: 4 } }])
  expect(queue.isEmpty()).toBe(true)
})

test('leaving asks only when something waits, and stays after a refusal', async () => {
  const { services, queue, add } = setUp(() => 'No.')
  const ask = vi.spyOn(services.dialogs, 'showChoice')
  expect(await queue.askUserToSaveOrDiscardTxnQueue()).toBe(true)
  expect(ask).not.toHaveBeenCalled()
  add('edit', 7)
  ask.mockResolvedValueOnce(true)
  expect(await queue.askUserToSaveOrDiscardTxnQueue()).toBe(false)
  ask.mockResolvedValueOnce(undefined)
  expect(await queue.askUserToSaveOrDiscardTxnQueue()).toBe(false)
  expect(queue.isEmpty()).toBe(false)
  ask.mockResolvedValueOnce(false)
  expect(await queue.askUserToSaveOrDiscardTxnQueue()).toBe(true)
  expect(queue.isEmpty()).toBe(true)
})
