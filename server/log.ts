/** Firms write layouts and rules, and what fails in them must not fill the log. */
import { AsyncLocalStorage } from 'node:async_hooks'
import { type LogSubject, writeLogWith } from 'core/utils/vyx-utility/log-writer'

const longestLine = 300
/** Long enough for a reason. The text that failed stands before it. */
const longestValue = 100

const firm = new AsyncLocalStorage<number | undefined>()

/** Entries of this work name the firm for which it is done. */
export const loggedFor = (businessId: number | undefined, work: () => void) => firm.run(businessId, work)

/** An entry of the library becomes one short line, which says whose layout or rule it is about. */
export const logInLines = () => writeLogWith((values, subject) => console.log(lineOf(values, subject)))

function lineOf(values: unknown[], { id, type, ownerBusinessId = firm.getStore() }: LogSubject = {}): string {
  const record = id ? `, ${type ?? 'record'} ${id}` : ''
  const texts = values.map((value) => String(value).replace(/\s+/g, ' ').trim().slice(0, longestValue))
  return `Firm ${ownerBusinessId ?? 'unknown'}${record}: ${texts.join(' ')}`.slice(0, longestLine)
}
