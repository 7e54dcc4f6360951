interface Option {
  id?: unknown
}

/** The options of a list that somebody saves, with those that a colleague has added to it since it was `opened`. */
export function withAddedElsewhere(options: Option[], opened: Option[], newest: Option[]): Option[] {
  const known = new Set([...options, ...opened].map(({ id }) => String(id)))
  return [...options, ...newest.filter(({ id }) => !known.has(String(id)))]
}
