/** Neighbours with the same value, by their positions. Places without one belong to no run. */
export function runsOf<Value>(values: (Value | undefined)[]): { first: number; last: number; value: Value }[] {
  const runs: { first: number; last: number; value: Value }[] = []
  for (const [at, value] of values.entries()) {
    const previous = runs.at(-1)
    if (value === undefined) continue
    if (previous?.last === at - 1 && previous.value === value) previous.last = at
    else runs.push({ first: at, last: at, value })
  }
  return runs
}
