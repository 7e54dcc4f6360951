import { readPath } from 'core/utils/vyx-utility/record-paths'

/** One step of a name path: a name, a position, or a path in brackets that is read from the record. */
export type Step = string | number | Step[]

/** The steps of a path as the parser writes it: `lines[index].qty`. */
export function readSteps(path: string): Step[] {
  return readPath(path).flatMap(({ name, keys }): Step[] => {
    if (!/^\w+$/.test(name)) throw new Error(`"${path}" is no name`)
    return [name, ...keys.map((key) => (/^\d+$/.test(key) ? Number(key) : readSteps(key)))]
  })
}
