import type { Firm } from 'server/txns/firm'
import type { StreamedRun } from 'server/txns/txn-run'
import type { RunName } from '.'
import { elementsOf, type Tell } from './elements'

/** One short transaction of a run. */
export type InFirm = <Result>(work: (firm: Firm) => Promise<Result>) => Promise<Result>

/** A run over the records of the folder's firm. What it tells is the answer. */
export function runInFirm(
  name: RunName,
  { system, session, folder }: StreamedRun,
  work: (inFirm: InFirm, tell: Tell) => Promise<void>,
): AsyncIterable<unknown> {
  const businessId = folder.ownerBusinessId
  return elementsOf((tell) =>
    system.runs.inTurn(businessId, name, (turn) => {
      const inFirm: InFirm = (step) => turn.transaction((db) => system.inFirm(businessId, step, { createdBy: session.userId, db }))
      return work(inFirm, tell)
    }),
  )
}
