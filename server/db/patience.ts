import { AsyncLocalStorage } from 'node:async_hooks'

/** Milliseconds after which somebody who waits is told that no answer comes. */
export const patience = 15_000
/** A single statement of long work may take this long. */
const patienceOfLongWork = 60 * 60_000

const inLongWork = new AsyncLocalStorage<boolean>()

/** Migrations, runs and tidying have statements for which nobody stands and waits. */
export const patiently = <Result>(work: () => Promise<Result>): Promise<Result> => inLongWork.run(true, work)

export const ownPatience = () => (inLongWork.getStore() ? patienceOfLongWork : patience)
