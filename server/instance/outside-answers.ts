/** Answers the calls of a text that only the database can answer: `seq.nextval`, `cons.unique` and their kin. */
import { expressionsOf } from 'core/brxl/components/per-library'
import { keptPerSettings } from 'core/brxl/components/settings'
import type { DoctypeArgs, VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { TranspiledFn } from 'core/utils/vyx-expression'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valueOfField, valuesOf } from 'core/utils/vyx-utility/record-values'
import { OpenQuestion, type OutsideCall, outsideCalls } from 'expressions/run/outside-calls'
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

/**
 * Runs a text on its record, which it may change. The value of its last statement; null when it failed.
 *
 * A text cannot wait. So it runs on a copy until it needs an answer that is not there, and begins again once the database gave it.
 */
export async function runText(subject: Subject, expr: string): Promise<unknown> {
  if (!outsideCalls(expr).length) return evaluate(subject, expr)
  const known = new Map<string, unknown>()
  for (;;) {
    const attempt: Attempt = { subject: { ...subject, record: vyxUtility.clone(subject.record) }, numbers: new Map(), known }
    try {
      const result = evaluate(attempt.subject, expr, ({ name, args }) => answerers[name](attempt, args))
      for (const [id, number] of attempt.numbers) subject.sequences.set(id, number)
      subject.record = attempt.subject.record
      return result
    } catch (question) {
      if (!(question instanceof OpenQuestion)) throw question
      known.set(question.key, await question.ask())
    }
  }
}

export function evaluate(subject: Subject, expr: string, answer?: Answer): unknown {
  const { doctypes, args, record } = subject
  return expressionsOf(doctypes).evaluate({ row: record, answer }, args)({ expr, transpiledFn: compiledText(subject, expr) })
}

interface Attempt {
  subject: Subject
  /** The last numbers of the sequences, as the text has left them. They count once it is through. */
  numbers: Map<string, number>
  /** What the database answered so far. */
  known: ReadonlyMap<string, unknown>
}

const answerers: Record<OutsideCall['name'], (attempt: Attempt, args: OutsideCall['args']) => unknown> = {
  'seq.nextval'(attempt, [id, check]) {
    const last = lastNumber(attempt, String(id))
    const isFree = (numbers: number[]) => firstThatHolds(attempt.subject, String(check), numbers)
    const next = check ? answerTo<number>(attempt, [id, check, last], () => nextFreeNumber(last, isFree)) : last + 1
    attempt.numbers.set(String(id), next)
    return next
  },
  'seq.currval': (attempt, [id]) => lastNumber(attempt, String(id)),
  'seq.setval'(attempt, [id, value]) {
    lastNumber(attempt, String(id))
    attempt.numbers.set(String(id), Math.trunc(Number(value)) || 0)
    return value
  },
  'cons.unique'(attempt, [id]) {
    const { subject } = attempt
    const value = keyOf(subject, String(id))
    return (
      value === '' || answerTo<boolean>(attempt, ['unique', id, value], async () => !(await taken(subject, String(id), [value])).has(value))
    )
  },
}

function lastNumber(attempt: Attempt, id: string): number {
  return attempt.numbers.get(id) ?? answerTo<number>(attempt, [id], () => attempt.subject.sequences.last(id))
}

function answerTo<Value>({ known }: Attempt, question: unknown[], ask: () => Promise<Value>): Value {
  const key = JSON.stringify(question)
  if (!known.has(key)) throw new OpenQuestion(key, ask)
  return known.get(key) as Value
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
  return { ...record, attributes: { ...record.attributes, customFields: { ...valuesOf(record) } } }
}

function keyOf({ folder, record }: Subject, id: string): string {
  const field = folder.fields.find((each) => fieldId(each) === id) ?? { id }
  return keyText(valueOfField(record, field))
}

const taken = ({ db, folder, args, record }: Subject, id: string, values: string[]) =>
  takenValues(db, { folder, args, recordId: record.id }, id, values)
