import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { bench, describe } from 'vitest'

const edits = Array.from({ length: 15_000 }, (_, index) => ({ id: (index % 500) + 1, field: `day${Math.floor(index / 500)}` }))

describe('15,000 edited cells of 500 rows', () => {
  bench('into the queue', () => {
    const { vyxTxnQueueService: queue } = createServices({ http: answering({}) })
    for (const { id, field } of edits) {
      queue.addToTxnQueue({ txnId: 'edit', doctypeId: 'shifts', id, userInput: { attributes: { customFields: { [field]: 'P' } } } })
    }
  })

  bench('into a map', () => {
    const map = new Map<string, unknown>()
    for (const { id, field } of edits) map.set(`${id}/${field}`, { attributes: { customFields: { [field]: 'P' } } })
  })
})
