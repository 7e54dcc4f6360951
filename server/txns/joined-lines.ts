/** Lists that two people have changed at the same time become one. Nothing here knows folders or requests. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'

export type Line = Record<string, unknown>

interface Lists {
  /** The lines from which ours were made. */
  known: Line[]
  /** Those that were sent and never answered, the newest last. */
  sent: Line[][]
  ours: Line[]
  theirs: Line[]
  /** The columns that say which line it is. */
  names: string[]
}

/** Nothing where nobody knows any more which line is which. */
export function joinedLines({ known, sent, ours, theirs, names }: Lists): Line[] | undefined {
  if (areSame(theirs, known)) return ours
  const stored = sent.findLast((lines) => isStored(theirs, lines, known))
  if (stored) return mergedLines({ known: stored, ours, theirs, names })
  // A colleague may have changed a line by now that we have added.
  const isNamedLike = (line: Line) => (other: Line) =>
    !holdsAll(other, line) && names.every((column) => isSame(line[column], other[column]))
  const [added, others] = [ours, theirs].map((lines) => lines.slice(known.length))
  if (sent.length > 0 && added.some((line) => others.some(isNamedLike(line)))) return undefined
  return mergedLines({ known, ours, theirs, names })
}

/** Where a line of ours stands in the joined list. Nothing where another line may have come into its place. */
export function placeOfLine({ known, sent, ours, theirs, names }: Lists, joined: Line[], at: number): number | undefined {
  const added = joined.indexOf(ours[at]!)
  if (added >= 0) return added
  // A line that we have taken out is gone on both sides after a lost answer.
  const isStill = (lines: Line[]) =>
    lines[at] ? names.every((column) => isSame(lines[at]![column], theirs[at]?.[column])) : theirs.length === lines.length
  return [known, ...sent].some(isStill) ? at : undefined
}

/** Whether a list has what a save would have changed in it. */
function isStored(list: Line[], sent: Line[], known: Line[]): boolean {
  const [added, gone] = [without(known, sent, isSameLine), without(sent, known, isSameLine)]
  return without(list, added, holdsAll).length === 0 && without(list, gone, isSameLine).length === gone.length
}

function mergedLines({ known, ours, theirs, names }: Omit<Lists, 'sent'>): Line[] | undefined {
  if (areSame(ours, known)) return theirs
  // What is stored may be our own save, whose answer was lost.
  if (areSame(theirs, known) || areSame(theirs, ours)) return ours
  if (ours.length < known.length || theirs.length < known.length) return undefined
  // Another line may have come into its place.
  const isMixed = (line: Line, at: number) => {
    const sides = [ours[at], theirs[at]]
    const isAnother = (side: Line) => names.some((column) => !isSame(side[column], line[column]))
    return sides.every((side) => !isSameLine(side, line)) && sides.some(isAnother)
  }
  if (known.some(isMixed)) return undefined
  const both = known.map((line, at) => mergedLine(line, ours[at], theirs[at]))
  const added = theirs.slice(known.length)
  // A line that both sides have added is one line.
  return [...both, ...added, ...without(added, ours.slice(known.length), isSameLine)]
}

/** The values that a list does not have yet. Each of its own stands for one of them. */
export function without<Value>(list: Value[], values: Value[], isAlike: (own: Value, value: Value) => boolean): Value[] {
  const left = [...list]
  return values.filter((value) => {
    const position = left.findIndex((own) => isAlike(own, value))
    if (position >= 0) left.splice(position, 1)
    return position < 0
  })
}

/** A stored line also has what the folder has computed in it. */
export const holdsAll = (own: unknown, value: unknown) =>
  isPlainObject(own) && isPlainObject(value) ? Object.keys(value).every((column) => isSame(own[column], value[column])) : isSame(own, value)

function mergedLine(known: Line, ours: Line, theirs: Line): Line {
  const own = Object.keys({ ...known, ...ours }).filter((column) => !isSame(ours[column], known[column]))
  return { ...theirs, ...Object.fromEntries(own.map((column) => [column, ours[column]])) }
}

export const isSame = (one: unknown, other: unknown) => vyxUtility.isEqual(one ?? null, other ?? null)

const isSameLine = (one: Line, other: Line) => Object.keys({ ...one, ...other }).every((column) => isSame(one[column], other[column]))

const areSame = (some: Line[], others: Line[]) => some.length === others.length && some.every((line, at) => isSameLine(line, others[at]))
