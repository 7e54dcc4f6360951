/** What the stock register is asked for. */
export interface StockRegisterConfig {
  start?: string | null
  /** Without one the register shows the first day. */
  end?: string | null
  /** None stand for all. */
  productId: unknown[]
  stockRegisterMode: string | { id: string; label?: string }
}

export const stockRegisterModes = [
  { id: 'dayWise', label: 'Day Wise' },
  { id: 'summary', label: 'Summary' },
]

/** All moves of today. */
export const usualConfig = (): StockRegisterConfig => ({
  productId: [],
  start: new Date().toISOString(),
  stockRegisterMode: stockRegisterModes[0]!,
})

export function modeOf({ stockRegisterMode: mode }: StockRegisterConfig): 'dayWise' | 'summary' {
  return (typeof mode === 'string' ? mode : mode.id) === 'summary' ? 'summary' : 'dayWise'
}
