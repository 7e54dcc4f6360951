export { createRowset } from './store'
export type * from './types'
