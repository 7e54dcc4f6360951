/** One rendering: what it may use up, and the data that it works on. */
import { TemplateError } from './template-error'

export const limits = { steps: 20_000_000, text: 20_000_000, list: 1_000_000, depth: 200 }

export type AnyFunction = (...args: any[]) => unknown

/**
 * Whose records the text works on.
 * - `callers`: the caller's own; a text that would change them is started again on a copy
 * - `copy`: a copy that the text may change, and the functions found in it
 * - `screen`: live data of a page, which is only read
 */
export type Access = { to: 'callers' } | { to: 'copy'; functions: Set<unknown> } | { to: 'screen' }

/** Thrown before the first change to the caller's records. */
export class CopyNeeded extends Error {}

export class LimitError extends TemplateError {}

interface RunOptions {
  access: Access
  timezone?: string
  /** What is done to a value's text before it is printed. */
  encode?: (text: string) => string
  /** The values of the names that the text does not declare itself. */
  names: unknown[]
}

export class Run {
  readonly out: string[] = []
  /** What taps on the printed elements do. */
  readonly actions: ((event: unknown) => void)[] = []
  readonly names: unknown[]
  readonly access: Access
  readonly timezone?: string
  readonly encode?: (text: string) => string
  /** Values that had something to show. */
  shown = 0
  /** Where the program stands, for the message of a failure. */
  position = 0
  private steps = 0
  private depth = 0
  private printed = 0

  constructor({ access, timezone, encode, names }: RunOptions) {
    this.names = names
    this.access = access
    this.timezone = timezone
    this.encode = encode
  }

  step(): void {
    if (++this.steps > limits.steps) throw new LimitError('This text takes too long. Does a loop never end?')
  }

  /** Counts the work of a built-in function: one step for each element, and see `chargeText`. */
  charge(elements: number): void {
    this.steps += elements
    if (this.steps > limits.steps) throw new LimitError('This text takes too long. Does a loop never end?')
  }

  /** Reading or copying characters costs less than elements. */
  chargeText(characters: number): void {
    if (characters > 15) this.charge(characters >> 4)
  }

  checkText(text: string): string {
    if (text.length > limits.text) throw new LimitError('This text makes a value that is too long.')
    return text
  }

  checkList(length: number): void {
    if (length > limits.list) throw new LimitError('This text makes a list that is too long.')
  }

  print(text: string): void {
    this.printed += text.length
    this.charge(4)
    if (this.printed > limits.text) throw new LimitError('The result of this text is too long.')
    this.out.push(text)
  }

  enterCall(): void {
    if (++this.depth > limits.depth) throw new LimitError('A function of this text calls itself too often.')
    this.step()
  }

  leaveCall(): void {
    this.depth--
  }

  /** Stands before everything that writes into a record or a list. */
  beforeChange(): void {
    if (this.access.to === 'callers') throw new CopyNeeded()
    if (this.access.to === 'screen') throw new TemplateError('A text on a page cannot change its data.')
  }
}

/** The variables of one function call. */
export class Frame {
  returned: unknown = undefined

  constructor(
    readonly run: Run,
    readonly slots: unknown[],
    readonly outer: Frame | null,
  ) {}
}
