/** Where the library's log goes. Texts of firms can write into it, but they reach none of this: it is the same for all of them. */
import { spend } from './budget'

/** Texts can write entries too, and writing is slow. */
const stepsOfEntry = 100_000

declare const console: { log(entry: unknown): void }

/** The record on which a text of a firm failed, as far as there is one. */
export interface LogSubject {
  id?: unknown
  type?: unknown
  ownerBusinessId?: unknown
}

type LogWriter = (values: unknown[], subject?: LogSubject) => void

let write: LogWriter = (values) => console.log(values)

/** Gives the log to whoever runs the library. */
export function writeLogWith(writer: LogWriter): void {
  write = writer
}

export function logAbout(subject: LogSubject | undefined, ...values: unknown[]): void {
  spend(stepsOfEntry)
  write(values, subject)
}
