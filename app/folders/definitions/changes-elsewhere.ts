import { isEqual } from 'core/utils/vyx-utility/objects'

interface Option {
  id?: unknown
}

/** The options or columns of a list that somebody saves, with what a colleague has changed in it since it was `opened`. */
export function withChangesElsewhere(options: Option[], opened: Option[], newest: Option[]): Option[] {
  const [before, stored] = [opened, newest].map((list) => new Map(list.map((option) => [String(option.id), option])))
  const isTouched = (option: Option) => !isEqual(option, before!.get(String(option.id)))
  const kept = options.flatMap((option) => (isTouched(option) ? option : (stored!.get(String(option.id)) ?? [])))
  const known = new Set([...options, ...opened].map(({ id }) => String(id)))
  return [...kept, ...newest.filter(({ id }) => !known.has(String(id)))]
}
