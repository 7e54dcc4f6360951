import { expect, it } from 'vitest'
import { parseConvIdData } from './points'

it('puts messages at their times', () => {
  const msgDate = new Date(2017, 2, 5, 9, 4).getTime()
  expect(parseConvIdData([{ id: 7, msgDate }])).toEqual([{ id: 7, msgDate, date: '2017-03-05 09:04:00' }])
})
