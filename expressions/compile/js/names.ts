/** Reads what a text names. Most of a rule's time goes into this, so every name becomes the shortest way to its value. */
import { readMember } from 'core/utils/vyx-utility/members'
import { withUserNamed } from 'expressions/parse'
import { type Evaluation, noLoop, type Scope, type Value } from './evaluation'
import type { Step } from './name-path'
import { toText } from './values'

/** The value of the first steps of a path, and how many they are. */
type Beginning = [value: Value, steps: number]

export function compilePath(written: Step[], scope: Scope): Value {
  const place = scope.places.get(written[0] as string)
  const path = place === undefined ? withUserNamed(written) : written
  const [beginning, steps] = place === undefined ? beginAtRecord(path) : beginAtElement(path, place)
  return path.slice(steps).reduce(readOn, beginning)
}

/** Almost all names begin in one of two ways. Written out, the engine knows where these members lie. */
const usualBeginnings: Record<string, ((name: string) => Value) | undefined> = {
  'attributes.customFields':
    (name) =>
    ({ record }: Data) =>
      record.attributes?.customFields?.[name] ?? null,
  'env.employee':
    (name) =>
    ({ record }: Data) =>
      record.env?.employee?.[name] ?? null,
}

/** Data may hold anything. What lacks the member has none. */
type Data = { record: any; bound: any[] }

function beginAtRecord([first, second, third]: Step[]): Beginning {
  const usual = usualBeginnings[`${first}.${second}`]
  return usual && isPlain(third) ? [usual(third), 3] : [({ record }) => record, 0]
}

function beginAtElement([first, second]: Step[], place: number): Beginning {
  if (second === undefined) return [({ bound }) => bound[place] ?? null, 1]
  const hasNone = () => new Error(`"${first}" has no value to read from`)
  if (!isPlain(second)) return [({ bound }) => (bound[place] ?? raise(hasNone())) || null, 1]
  return [({ bound }: Data) => (bound[place] ?? raise(hasNone()))[second] ?? null, 2]
}

function raise(failure: Error): never {
  throw failure
}

/** Ends early at a value that counts as false. */
function readOn(value: Value, step: Step): Value {
  const read = compileStep(step)
  return (evaluation) => {
    const from = value(evaluation)
    return from ? (read(from, evaluation) ?? null) : from
  }
}

function compileStep(step: Step): (from: any, evaluation: Evaluation) => unknown {
  if (isPlain(step)) return (from) => from[step]
  if (typeof step === 'number') return (from) => (typeof from === 'object' ? from[step] : undefined)
  const key = compileKey(step)
  return (from, evaluation) => readMember(from, key(evaluation))
}

/** A name that no value has but as data. Every list has a length, and every object a constructor. */
function isPlain(step: Step | undefined): step is string {
  return typeof step === 'string' && !inherited.has(step)
}

const inherited = new Set(
  [Object, Function, Array, Date, String, Number, Boolean].flatMap((type) => Object.getOwnPropertyNames(type.prototype)),
)
// Only functions have it, and most records.
inherited.delete('name')

/** A name in brackets is always a field of the record, never one that a loop binds. */
export function compileKey(step: Step): (evaluation: Evaluation) => string | number {
  if (!Array.isArray(step)) return () => step
  const value = compilePath(step, noLoop)
  return (evaluation) => toText(value(evaluation))
}
