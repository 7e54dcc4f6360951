/** What happens to products and distributors when a document about goods is saved or approved. */
export { settleOrders } from './order-balance'
export { moveStock } from './stock-moves'
