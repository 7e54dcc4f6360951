/** Amounts are kept to the paisa, rounded as the texts of folders round. */
export const roundMoney = (value: number, decimals = 2) => Number(value.toFixed(decimals)) || 0

/** Up to the next whole rupee. Amounts that were added up may hold the trace of a paisa too much. */
export const roundUp = (value: number) => Math.ceil(roundMoney(value))

export const sumOf = <Item>(items: Item[], amount: (item: Item) => number) => items.reduce((sum, item) => sum + amount(item), 0)

/** Each part rounded in such a way that they add up to the rounded sum. */
export function roundParts(parts: number[]): number[] {
  let exact = 0
  let given = 0
  return parts.map((part) => {
    exact += part
    const next = roundMoney(exact)
    const share = roundMoney(next - given)
    given = next
    return share
  })
}

/** Shares of a total in proportion to `weights`. */
export function spread(total: number, weights: number[]): number[] {
  const whole = sumOf(weights, (weight) => weight)
  return roundParts(weights.map((weight) => (whole ? (total * weight) / whole : total / weights.length)))
}
