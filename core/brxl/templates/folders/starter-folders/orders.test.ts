import { openForm, picked } from 'core/brxl/testing/open-form'
import { expect, it } from 'vitest'

it('an order prices its lines and shows what the distributor owes', () => {
  const line = (price: number, productQty: number) => ({ productId: picked({ price }), productQty, productRate: 1 })
  const owing = [{ id: 3, attributes: { ordersSummary: { outstandingAmount: 800 } } }]
  const { values } = openForm('orders', { distributorId: owing, orderItems: [line(250, 4), line(500, 1), {}] })
  expect(values).toMatchObject({ orderAmount: 1500, outstandingAmount: 800 })
  expect(values.orderItems).toMatchObject([{ productRate: 250, productValue: 1000 }, { productValue: 500 }, { productValue: 0 }])
  expect(openForm('orders', {}).values).toEqual({ orderAmount: 0, outstandingAmount: 0 })
})
