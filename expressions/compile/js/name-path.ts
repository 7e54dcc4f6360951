/** One step of a name path: a name, a position, or a path in brackets that is read from the record. */
export type Step = string | number | Step[]

const name = /\.?(\w+)/y

/** The steps of a path as the parser writes it: `lines[index].qty`. */
export function readSteps(path: string): Step[] {
  const steps: Step[] = []
  for (let at = 0; at < path.length; ) {
    if (path[at] === '[') {
      const end = closingBracket(path, at)
      const index = path.slice(at + 1, end)
      steps.push(/^\d+$/.test(index) ? Number(index) : readSteps(index))
      at = end + 1
    } else {
      name.lastIndex = at
      const found = name.exec(path)
      if (!found) throw new Error(`"${path}" is no name`)
      steps.push(found[1]!)
      at = name.lastIndex
    }
  }
  return steps
}

function closingBracket(path: string, from: number): number {
  let depth = 0
  for (let at = from; at < path.length; at++) {
    if (path[at] === '[') depth++
    if (path[at] === ']' && --depth === 0) return at
  }
  throw new Error(`"${path}" lacks a bracket`)
}
