/** Keeps what was made of the last texts, of `bound` at least and twice as many at most. A text may count for more than one. */
export function remember<Made>(
  bound: number,
  make: (key: string) => Made,
  weigh: (key: string) => number = () => 1,
): (key: string) => Made {
  let recent = new Map<string, Made>()
  let earlier = new Map<string, Made>()
  let weight = 0
  return (key) => {
    const known = recent.get(key)
    if (known !== undefined) return known
    const made = earlier.get(key) ?? make(key)
    if (weight >= bound) {
      earlier = recent
      recent = new Map()
      weight = 0
    }
    weight += weigh(key)
    recent.set(key, made)
    return made
  }
}
