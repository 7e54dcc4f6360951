import { expect, test } from 'vitest'
import { getMediaList } from './photo-list'

test('the photos of the phone come by their number, the newest first', async () => {
  const names = ['a_b_c_9_1798700000000_18.5_73.8.jpg', 'PendingTxn.SVR.create.1.txt', 'a_b_c_10_1798700000000_19_74.jpg']
  const storage = { names: async () => names }
  const { data } = await getMediaList({ device: { storage } } as never)
  expect(data.result.map(({ id }) => id)).toEqual([names[2], names[0]])
  expect(data.result[0]).toMatchObject({ rowCount: 2, label: `photo taken: ${new Date(1798700000000)} @ 19,74.jpg` })
})
