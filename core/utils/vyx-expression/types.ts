import type { DoctypeArgs, FieldDef } from 'core/utils/vyx-utility/records'
import type { TranspiledFn } from 'expressions/compile/js/transpiled-fn'
import type { OutsideCall } from 'expressions/run/outside-calls'

export type { TranspiledFn } from 'expressions/compile/js/transpiled-fn'

export interface ExprContext {
  /** The record that a text is evaluated against. Texts may write into it. */
  row?: Record<string, unknown> | null
  /** With it, texts name the fields of this folder by id. */
  doctypeId?: string
  /** The folder's fields, where the caller has them at hand. With `fullyCached`: the fields of any number of folders by doctype id. */
  fields?: FieldDef[] | Record<string, FieldDef[]>
  /** Folders that `fields` lacks are then asked for and added to it. */
  fullyCached?: boolean
  /** Answers the calls that only the database can answer. Without it a text that makes one gives null. */
  answer?: (call: OutsideCall) => unknown
  /** Carried by some callers, not read. */
  lookup?: unknown
}

export interface ExprParams {
  expr?: string | null
  /** The text asks and never writes: one "=" compares. */
  isRule?: boolean
  /** A rule that looks for records, as the database does: what is empty is neither less nor more than anything. */
  isSearch?: boolean
  transpiledFn?: TranspiledFn
}

/** Every operation is bound first, `service.evaluate(context, args)`, and can then be called many times. */
export interface ExpressionService {
  /** Compiles a text; no value for a missing or blank one. Throws "compile error : ..." */
  transpile: Bound<ExprParams, TranspiledFn | undefined>
  /** The value for `context.row`; null when the evaluation failed. */
  evaluate: Bound<ExprParams, unknown>
  /** Compiles and evaluates. Keeps the function in the given parameters. */
  run: Bound<ExprParams, unknown>
  /** Replaces every `{text}` by its value. For record paths and plain text; filters go through `fillFilter`. */
  processBrixelTemplate: Bound<string, string>
  /** Replaces every `{text}` of a brixel filter by its value as a literal, so that no value can change the filter. */
  fillFilter: Bound<string, string>
}

type Bound<Input, Result> = (context: ExprContext, args: DoctypeArgs) => (input: Input) => Result
