/** Keeps what was made of the last texts, of `bound` at least and twice as many at most. */
export function remember<Made>(bound: number, make: (key: string) => Made): (key: string) => Made {
  let recent = new Map<string, Made>()
  let earlier = new Map<string, Made>()
  return (key) => {
    const known = recent.get(key)
    if (known !== undefined) return known
    const made = earlier.get(key) ?? make(key)
    if (recent.size >= bound) {
      earlier = recent
      recent = new Map()
    }
    recent.set(key, made)
    return made
  }
}
