/** What is wrong with a stored text, told to the administrator who wrote it. */
export class TemplateError extends Error {
  override name = 'TemplateError'

  constructor(
    readonly reason: string,
    /** Counted from 1; 0 where the place is not known. */
    readonly line = 0,
  ) {
    super(line > 0 ? `Line ${line}: ${reason}` : reason)
  }
}

/** A fault found while a text is read, with its place in the parsed program. */
export class ReadingError extends Error {
  constructor(
    readonly reason: string,
    readonly position: number,
  ) {
    super(reason)
  }
}
