/** Keeps what was made of a text, up to `bound` texts; the one that was not asked for longest goes first. */
export function remember<Made>(bound: number, make: (key: string) => Made): (key: string) => Made {
  const kept = new Map<string, Made>()
  return (key) => {
    const known = kept.get(key)
    const made = known ?? make(key)
    if (known !== undefined) kept.delete(key)
    else if (kept.size >= bound) kept.delete(kept.keys().next().value as string)
    kept.set(key, made)
    return made
  }
}
