/** Answers the calls of a text that only the database can answer: `seq.nextval`, `cons.unique` and their kin. */
import { expressionsOf } from 'core/brxl/components/per-library'
import { keptPerSettings } from 'core/brxl/components/settings'
import type { DoctypeArgs, VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { TranspiledFn } from 'core/utils/vyx-expression'
import { vyxUtility } from 'core/utils/vyx-utility'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { type OutsideCall, outsideCalls } from 'expressions/run/outside-calls'
import type { Db } from 'server/db'
import { type FolderPlan, fieldId } from 'server/records/folder-plan'
import type { StoredRecord } from 'server/records/stored-record'
import { nextFreeNumber, type Sequences } from './sequences'
import { keyText, takenValues } from './unique-values'

/** The record on which a text runs. */
interface Subject {
  doctypes: VyxDoctypes
  db: Db
  args: DoctypeArgs
  folder: FolderPlan
  record: StoredRecord
  sequences: Sequences
}

type Answer = (call: OutsideCall) => unknown

const compiled = keptPerSettings<Map<string, TranspiledFn | undefined>>()

/** Compiles a text of the settings once. */
function compiledText({ doctypes, args, folder }: Pick<Subject, 'doctypes' | 'args' | 'folder'>, expr: string): TranspiledFn | undefined {
  const texts = compiled(args, folder.id, () => new Map())
  if (!texts.has(expr)) texts.set(expr, expressionsOf(doctypes).transpile({ doctypeId: folder.id }, args)({ expr }))
  return texts.get(expr)
}

/** Runs a text on its record, which it may change. The value of its last statement; null when it failed. */
export async function runText(subject: Subject, expr: string): Promise<unknown> {
  return evaluate(subject, expr, await answersTo(subject, expr))
}

export function evaluate(subject: Subject, expr: string, answer?: Answer): unknown {
  const { doctypes, args, record } = subject
  return expressionsOf(doctypes).evaluate({ row: record, answer }, args)({ expr, transpiledFn: compiledText(subject, expr) })
}

/** The database is asked first, in the order of the calls; then the text can run without waiting. */
async function answersTo(subject: Subject, expr: string): Promise<Answer | undefined> {
  const calls = outsideCalls(expr)
  if (!calls.length) return undefined
  const answers = new Map<string, unknown[]>()
  for (const call of calls) {
    const key = JSON.stringify(call)
    answers.set(key, [...(answers.get(key) ?? []), await answerers[call.name](subject, call.args)])
  }
  return (call) => answers.get(JSON.stringify(call))?.shift()
}

const answerers: Record<OutsideCall['name'], (subject: Subject, args: OutsideCall['args']) => Promise<unknown>> = {
  async 'seq.nextval'(subject, [id, check]) {
    const { sequences } = subject
    const last = await sequences.last(String(id))
    const next = check ? await nextFreeNumber(last, (numbers) => firstThatHolds(subject, String(check), numbers)) : last + 1
    sequences.set(String(id), next)
    return next
  },
  'seq.currval': ({ sequences }, [id]) => sequences.last(String(id)),
  async 'seq.setval'({ sequences }, [id, value]) {
    await sequences.last(String(id))
    sequences.set(String(id), Math.trunc(Number(value)) || 0)
    return value
  },
  async 'cons.unique'(subject, [id]) {
    const value = keyOf(subject, String(id))
    return value === '' || !(await taken(subject, String(id), [value])).has(value)
  },
}

/**
 * The first number for which the check text holds, with the number on the record as `nextval`. The text runs once to learn
 * which values it asks about, and once more with the answers.
 */
async function firstThatHolds(subject: Subject, check: string, numbers: number[]): Promise<number | undefined> {
  const record = withOwnValues(subject.record)
  const run = (nextval: number, isFree: (id: string, value: string) => boolean) => {
    const numbered = { ...record, nextval }
    const answer: Answer = ({ name, args: [id] }) =>
      name === 'cons.unique' && isFree(String(id), keyOf({ ...subject, record: numbered }, String(id)))
    return Boolean(evaluate({ ...subject, record: numbered }, check, answer))
  }
  const asked = new Map<string, Set<string>>()
  for (const number of numbers) {
    run(number, (id, value) => Boolean(asked.set(id, (asked.get(id) ?? new Set()).add(value))))
  }
  const used = new Map<string, Set<string>>()
  for (const [id, values] of asked) used.set(id, await taken(subject, id, [...values].filter(Boolean)))
  return numbers.find((number) => run(number, (id, value) => value === '' || !used.get(id)?.has(value)))
}

/** The check text writes into the record, which must not show. */
function withOwnValues(record: StoredRecord): StoredRecord {
  const { attributes } = record
  return { ...record, attributes: { ...attributes, customFields: { ...attributes?.customFields } } }
}

function keyOf({ folder, record }: Subject, id: string): string {
  const field = folder.fields.find((each) => fieldId(each) === id) ?? { id }
  return keyText(vyxUtility.getObjectValueByKey(record, fieldPath(field)))
}

const taken = ({ db, folder, args, record }: Subject, id: string, values: string[]) =>
  takenValues(db, { folder, args, recordId: record.id }, id, values)
