/** A long list in parts that can be worked on one after another. */
export function* blocks<Item>(list: Item[], size: number): Generator<Item[]> {
  for (let at = 0; at < list.length; at += size) yield list.slice(at, at + size)
}
