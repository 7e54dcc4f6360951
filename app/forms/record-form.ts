import type { BusinessDoctypes } from 'app/data/business-doctypes'
import type { FolderRef } from 'app/data/folder-ref'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { newRecord } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { shallowReactive, shallowRef, toRaw } from 'vue'
import { fillDefaults } from './default-values'
import { completeFields, followFields, followStates, isSection, isShown, openFields, valueFields, withSections } from './field-list'
import { createFieldRules } from './field-rules'
import { createPathSignals } from './path-signals'
import { changedValues, holdsPassword, isWithin, valuesBefore, wholeRecord } from './sent-values'

export type Row = Record<string, unknown>

/** A record while it is edited. Everything that controls, sections and lines change goes through here. */
export interface RecordForm {
  /** What controls show. It is changed by `write` alone. */
  readonly record: Row
  /** The definitions as last evaluated; their objects stay the same. */
  readonly fields: FieldDef[]
  /** "create", "edit", "view", "filter", or a transaction of the folder. */
  readonly context: string
  /** Nobody has stored the record yet. */
  readonly isNew: boolean
  readonly folder?: FormFolder
  /** What the question for the fields is asked with, beside the record. */
  readonly inputs?: Row
  /** Of a form that shows a picked document: what may differ for the record that picks it. */
  readonly overrideFields?: Row
  /** Goes up with every recalculation. */
  readonly revision: number
  /** One value, for views that need to be drawn again only when it changes. */
  value<Value = unknown>(path: string): Value | null | undefined
  /** The same as it is stored. Calculations may give another value by now. */
  storedValue<Value = unknown>(path: string): Value | null | undefined
  /** An edit. The record is computed anew once the present turn is over, while somebody is typing with the next edit. */
  write(path: string, value: unknown, isTyping?: 'typing'): void
  /** A value put in order by its control: no edit. */
  settle(path: string, value: unknown): void
  /** Computes values, and works out what is locked, hidden or wrong. */
  recalculate(): void
  isLocked(field: FieldDef): boolean
  /** For a control that judges its value itself: a sentence stands against a save. Answers how to take the check away. */
  addCheck(field: FieldDef, problemOf: () => string | null): () => void
  /** Whether a calculation has put another value in the place of what was typed. */
  isReplaced(path: string): boolean
  /** The same record seen by a section, a line or another page, with fields of its own. */
  part(path: string, fields: FieldDef[], options?: PartOptions): FormPart
  /** What a save sends: of a new record everything, else a nested record of what changed. */
  changes(): Row
  /** What stood in the fields of these changes. */
  valuesBefore(changed: Row): Row | undefined
  /** Whether the user has entered anything that is not saved. */
  hasChanges(): boolean
  /** What the user has entered, with its places, for a form that begins with it. Passwords are typed anew. */
  entered(): [path: string, value: unknown][]
  /** The fields that stand against a save, after a recalculation. */
  faults(): FieldDef[]
  /** Recalculates, checks and saves. Rejects with `InvalidForm` or with the failure; the form then keeps everything. */
  save(): Promise<unknown>
  /** The save that is under way. */
  readonly saving: Promise<unknown> | undefined
  /** Takes over the record as it was saved elsewhere, except what was edited here. */
  takeOver(row: Row): void
  /** The way is stored as text, with the options of its pages: a form is none that a reload could bring back. */
  toJSON(): undefined
}

export interface FormPart extends RecordForm {
  /** Whether the user has entered anything since the part was opened. */
  hasChanges(): boolean
  /** Takes back every change since the part was opened; an added line goes. */
  undo(): void
  /** The same, to begin anew. */
  reset(): void
  /** Empties all fields of the whole record that may be changed, but for what it cannot be without. */
  clear(): void
  /** To be called when its page goes. */
  close(): void
}

interface PartOptions {
  isLocked?: boolean
  /** The line is not there yet. It starts with the defaults of its fields. */
  isAdded?: boolean
  /** The changes go into the record and stay there, until the record itself is saved. */
  keepsChanges?: boolean
}

/** What a form needs of the folder whose record it shows. */
export interface FormFolder {
  readonly ref: FolderRef
  readonly doctypes: BusinessDoctypes
}

interface FormOptions {
  /** Without a folder the form has the given `fields`, which nothing computes. */
  folder?: FormFolder
  fields?: FieldDef[]
  context?: string
  /** Goes without saying where the context is "create". */
  isNew?: boolean
  /** The record as a list holds it; the form works on a copy. With a list as `id` it stands for several records. */
  row?: Row
  /** What was entered in an earlier form of this record. */
  entered?: [path: string, value: unknown][]
  /** In place of `row`: a record that is written in place. */
  record?: Row
  /** The question that gives the fields, with inputs of its own. */
  query?: string
  inputs?: Row
  /** The fields that may be changed in an override; all others are locked. */
  overrideFields?: Row
  /** Rules of the folder that do not hold in this form: ["readonlyExpr"]. */
  leftOut?: string[]
  save?(form: RecordForm): Promise<unknown>
}

/** The message names all faults, one a line. */
export class InvalidForm extends Error {
  override readonly name = 'InvalidForm'

  constructor(readonly fields: FieldDef[]) {
    super(`Please fix the following Errors: ${fields.map(({ validFailMsg, label }) => validFailMsg || label).join('\n')}`)
  }
}

/** Names and type of a record, which may be the definition of a field. */
const neverCleared = ['id', 'label', 'type', 'pickertype', 'datasource']

/** In a form for one transaction people enter what it asks for. */
const formContexts = ['create', 'edit'] as const

/** A filter is never wrong, can ask for what nobody may change, and holds only what was entered. */
const leftOutOfFilters = ['expr', 'readonlyExpr', 'validExpr']

export function createRecordForm(options: FormOptions): RecordForm {
  const { folder, context = 'edit', query = 'fields', overrideFields } = options
  const doctypeId = folder?.ref.doctypeId ?? ''
  const timezone = folder?.doctypes.timezone
  const { isNew = context === 'create' } = options
  const standsForSeveral = Array.isArray(options.row?.id)
  const formContext = query === 'fields' && !overrideFields ? formContexts.find((each) => each === context) : undefined
  // Several records are computed by the server, each for itself.
  const leftOut = options.leftOut ?? (context === 'filter' ? leftOutOfFilters : standsForSeveral ? ['expr'] : [])
  const rules = folder && createFieldRules({ folder, context, query, inputs: options.inputs, overrideFields, leftOut, isNew })

  const fields = shallowReactive<FieldDef[]>([])
  const revision = shallowRef(0)
  const writes = shallowRef(0)
  const closed = shallowRef<ReadonlySet<string>>(new Set())
  const parts = new Set<{ follow(): void; before: State }>()
  const checks = new Set<() => void>()

  /** Where the user has entered something, with the number of the edit. */
  let written = new Map<string, number>()
  /** The plain values that were typed, by their place. */
  const typed = new Map<string, unknown>()
  let definitions: FieldDef[] | undefined
  let isScheduled = false
  let saving: Promise<unknown> | undefined
  /** Nobody has done anything wrong in a new form that has just opened. */
  let isJudged = !isNew

  /** The record as its owner holds it, and the plain one behind it for the core. */
  const record = options.record ?? startRecord()
  const plain = toRaw(record)
  const signals = createPathSignals(() => plain)
  const beginning: Row = isNew && formContext ? vyxUtility.clone(plain) : {}
  let baseline: Row = isNew ? {} : vyxUtility.clone(plain)

  recalculate()
  for (const [path, value] of options.entered ?? []) write(path, value)
  return view(fields, false)

  function view(shown: FieldDef[], isLocked: boolean, keepsChanges?: boolean): RecordForm {
    const form: RecordForm = {
      get record() {
        void writes.value
        return record
      },
      fields: shown,
      context,
      isNew,
      folder,
      inputs: options.inputs,
      overrideFields,
      get revision() {
        return revision.value
      },
      value: (path) => signals.read(path) as never,
      storedValue: (path) => vyxUtility.getObjectValueByKey(baseline, path) as never,
      write,
      settle,
      recalculate,
      isLocked: (field) =>
        isLocked ||
        context === 'view' ||
        field.readonly === true ||
        field.disabled === true ||
        isFixed(field) ||
        closed.value.has(fieldPath(field)),
      isReplaced(path) {
        void revision.value
        return typed.has(path) && String(vyxUtility.getObjectValueByKey(plain, path) ?? '') !== String(typed.get(path) ?? '')
      },
      addCheck(field, problemOf) {
        const check = () => {
          const problem = problemOf()
          if (problem) Object.assign(field, { valid: false, validFailMsg: problem })
          else if (field.valid === false) field.valid = true
        }
        checks.add(check)
        return () => void checks.delete(check)
      },
      part: (path, fields, given) => part(path, fields, { ...given, isLocked: isLocked || given?.isLocked }),
      changes,
      valuesBefore: (changed) => valuesBefore(comparison(), changed),
      hasChanges() {
        void writes.value
        return written.size > 0 && Object.keys(changedValues(comparison())).length > 0
      },
      entered: () => {
        const secret = fields.filter(holdsPassword).map(fieldPath)
        const places = [...written.keys()]
        // What lies in a list that was written whole comes with it, and may have gone since.
        const isCovered = (path: string) => places.some((place) => place !== path && isWithin(path, place))
        const paths = places.filter((path) => !secret.some((place) => isWithin(path, place)) && !isCovered(path))
        return paths.map((path) => [path, vyxUtility.getObjectValueByKey(plain, path)])
      },
      faults() {
        isJudged = true
        recalculate()
        return shown.filter((field) => field.valid === false && isShown(field) && (!standsForSeveral || isWritten(fieldPath(field))))
      },
      get saving() {
        return saving
      },
      save: () => (saving ??= save(form, keepsChanges).finally(() => (saving = undefined))),
      takeOver,
      toJSON: () => undefined,
    }
    return form
  }

  /** By its id the record is saved, whatever the form of its kind offers, and what is computed would replace what is typed. */
  function isFixed(field: FieldDef): boolean {
    const isStoredId = !isNew && options.row !== undefined && fieldPath(field) === 'id'
    return isStoredId || rules?.isComputed(field) === true
  }

  function startRecord(): Row {
    const { row = {} } = options
    if (standsForSeveral) return { id: row.id, attributes: { customFields: {} } }
    if (!isNew || !rules) return vyxUtility.clone(row)
    const given = vyxUtility.clone(row)
    const own = rules.ask(given)
    fillDefaults(own, given, timezone)
    return newRecord(
      own.map((field) => ({ ...field, defaults: null })),
      given,
    )
  }

  function write(path: string, value: unknown, isTyping?: 'typing') {
    rules?.edited(path, vyxUtility.getObjectValueByKey(plain, path), value)
    put(record, path, toRaw(value))
    written.set(path, ++writes.value)
    if (typeof value === 'object') typed.delete(path)
    else typed.set(path, value)
    signals.check()
    if (!isTyping) schedule()
  }

  function settle(path: string, value: unknown) {
    const before = vyxUtility.getObjectValueByKey(plain, path)
    put(record, path, toRaw(value))
    if (!isWritten(path) && !isNew) put(baseline, path, vyxUtility.clone(toRaw(value)))
    signals.check()
    if (!vyxUtility.isEqual(before, value)) schedule()
  }

  /** Changes of one turn are one batch. */
  function schedule() {
    if (isScheduled) return
    isScheduled = true
    queueMicrotask(() => isScheduled && recalculate())
  }

  function recalculate() {
    isScheduled = false
    const before = definitions
    definitions = rules ? judged(rules.evaluate(plain, baseline)) : (definitions ?? fixedFields())
    if (folder && formContext) closeFields(folder.doctypes, formContext)
    if (definitions === before) followStates(fields, definitions)
    else followFields(fields, definitions)
    for (const each of parts) each.follow()
    for (const check of checks) check()
    signals.check()
    revision.value++
    writes.value++
  }

  function fixedFields(): FieldDef[] {
    const fixed = completeFields(options.fields ?? [])
    if (isNew) fillDefaults(fixed, plain)
    return fixed
  }

  function judged(latest: FieldDef[]): FieldDef[] {
    isJudged ||= written.size > 0
    if (!isJudged) for (const field of latest) field.valid = true
    return latest
  }

  function closeFields(doctypes: BusinessDoctypes, txnId: 'create' | 'edit') {
    const paths = doctypes.closedBySteps(doctypeId, txnId, plain, beginning)
    if (!vyxUtility.isEqual([...paths], [...closed.value])) closed.value = paths
  }

  function part(path: string, given: FieldDef[], { isLocked = false, isAdded, keepsChanges }: PartOptions): FormPart {
    const before = { record: vyxUtility.clone(plain), written: new Map(written) }
    const line = lineAt(path)
    const shown = line ? shallowReactive<FieldDef[]>([]) : given
    const own = { before, follow: () => line && followFields(shown, lineFields(line, given)) }
    let opened = 0
    const begin = () => {
      if (line && isAdded) addLine(line, given)
      else if (!line && isNew && !isLocked) fillDefaults(withSections(given), plain, timezone)
      recalculate()
      opened = writes.value
    }
    parts.add(own)
    begin()
    return Object.assign(view(shown, isLocked, keepsChanges), {
      hasChanges: () => [...written.values()].some((number) => number > opened),
      clear() {
        const others = openFields(fields).filter((field) => !neverCleared.includes(fieldPath(field)))
        for (const each of others) {
          // Where a null says "unknown", nothing is no value at all.
          const nothing = each.allowNullValue ? undefined : null
          if ((valueOfField(plain, each) ?? nothing) !== nothing) write(fieldPath(each), nothing)
        }
      },
      undo() {
        takeBack(before)
        recalculate()
      },
      reset() {
        takeBack(before)
        begin()
      },
      close() {
        parts.delete(own)
        schedule()
      },
    })
  }

  function takeBack(before: State) {
    refill(record, before.record)
    typed.clear()
    written = new Map(before.written)
  }

  function addLine({ listPath }: Line, columns: FieldDef[]) {
    const line = {}
    fillDefaults(
      columns.map((column) => ({ ...column, path: column.id })),
      line,
      timezone,
    )
    const lines = vyxUtility.getObjectValueByKey<Row[]>(plain, listPath)
    write(listPath, [...(lines ?? []), line])
  }

  /** The columns of a list as fields of one of its lines: the texts are worked out for this line alone. */
  function lineFields({ listPath, index }: Line, columns: FieldDef[]): FieldDef[] {
    const list = definitions?.find((field) => fieldPath(field) === listPath)
    const own = columns.map((column) => ({ ...column, source: column.source && { ...column.source } }))
    if (list) rules?.evaluateLine(plain, list, own, index)
    return own.map((column) => ({ ...column, type: column.type || 'text', path: `${listPath}[${index}].${column.id}` }))
  }

  function changes(): Row {
    return isNew ? wholeRecord(fields, plain) : changedValues(comparison())
  }

  function comparison() {
    return { fields, record: plain, baseline, isWritten, writtenPaths: [...written.keys()], onlyWritten: standsForSeveral }
  }

  function isWritten(path: string): boolean {
    if (written.has(path)) return true
    for (const place of written.keys()) if (isWithin(place, path)) return true
    return false
  }

  async function save(form: RecordForm, keepsChanges?: boolean) {
    if (isNew && !keepsChanges) fillDefaults(withSections(fields.filter(isSection)), plain, timezone)
    const faults = form.faults()
    if (faults.length > 0) throw new InvalidForm(faults)
    if (keepsChanges) return undefined
    const lastWrite = writes.value
    const before = baseline
    const sent = vyxUtility.clone(plain)
    const answer = await options.save?.(form)
    // What was entered meanwhile is still to be saved.
    written = new Map([...written].filter(([, number]) => number > lastWrite))
    if (baseline === before) baseline = sent
    else takeOver(baseline)
    return answer
  }

  function takeOver(row: Row) {
    typed.clear()
    baseline = vyxUtility.clone(row)
    refill(record, withEdits(fields, row, { record: plain, written }))
    for (const { before } of parts) before.record = withEdits(fields, row, before)
    recalculate()
  }
}

interface State {
  record: Row
  written: Map<string, number>
}

interface Line {
  listPath: string
  index: number
}

function lineAt(path: string): Line | undefined {
  const [, listPath, index] = /^(.*)\[(\d+)\]$/.exec(path) ?? []
  return listPath === undefined ? undefined : { listPath, index: Number(index) }
}

/** The saved record with the edits laid over it. A list in which anything was edited stays whole. */
function withEdits(fields: FieldDef[], saved: Row, { record, written }: State): Row {
  const result = vyxUtility.clone(saved)
  const places = valueFields(fields).map(fieldPath)
  for (const path of written.keys()) {
    const place = places.find((each) => isWithin(path, each)) ?? path
    put(result, place, vyxUtility.getObjectValueByKey(record, place))
  }
  return result
}

/** Changes the content of the record; everybody holds the record itself. */
function refill(record: Row, content: Row) {
  for (const name of Object.keys(toRaw(record))) if (!(name in content)) delete record[name]
  Object.assign(record, vyxUtility.clone(content))
}

/** Puts the value itself in its place. What stood there may belong to somebody else, so it is not refilled. */
function put(record: Row, path: string, value: unknown) {
  if (vyxUtility.isObject(vyxUtility.getObjectValueByKey(record, path))) vyxUtility.setObjectValueByKey(record, path, null)
  vyxUtility.setObjectValueByKey(record, path, value)
}
