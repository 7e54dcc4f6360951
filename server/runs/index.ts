/** Long work: one run of a kind at a time for a business, over all servers, and an answer that is told while it goes on. */
import { randomUUID } from 'node:crypto'
import type { Db } from 'server/db'
import { patiently } from 'server/db/patience'
import { Refusal } from 'server/refusal'
import { RunLost } from './run-lost'

export { blocks } from './blocks'
export { type InFirm, runInFirm } from './firm-run'
export { notMade, type Outcome, resultOf, tellDone } from './outcomes'
export { RunLost }

export interface Runs {
  /** Refuses a second run of that name. Work that changes records does it in transactions of its `turn`. */
  inTurn<Result>(businessId: number, name: RunName, work: (turn: Turn) => Promise<Result>): Promise<Result>
}

export interface Turn {
  /** A database transaction that fails once another server has taken the run over. */
  transaction<Result>(work: (db: Db) => Promise<Result>): Promise<Result>
}

/** What somebody reads who comes second. A server that has just died looks like one that works. */
const refusals = {
  payroll: 'Payslips are being made already, or were interrupted a moment ago.',
  invoices: 'Invoices are being made already, or were interrupted a moment ago.',
  upload: 'A file is being uploaded already, or was interrupted a moment ago.',
  schedule: 'The roster is being filled already, or was interrupted a moment ago.',
}
export type RunName = keyof typeof refusals

const renewal = 5_000
/** A server that was silent for so long is taken for dead. */
const patience = '30 seconds'

export function createRuns(db: Db): Runs {
  return {
    async inTurn(businessId, name, work) {
      const holder = randomUUID()
      if (!(await take(businessId, name, holder))) throw new Refusal(422, `${refusals[name]} Please try again in half a minute.`)
      const timer = setInterval(() => {
        db.rows('update applications.runs set seen_at = now() where holder = $1', [holder]).catch((failure: Error) =>
          console.error(`The run "${name}" was not renewed:`, failure.message),
        )
      }, renewal)
      try {
        const turn: Turn = { transaction: (inside) => db.transaction((own) => hold(own, holder).then(() => inside(own))) }
        return await patiently(() => work(turn))
      } finally {
        clearInterval(timer)
        await db.rows('delete from applications.runs where holder = $1', [holder])
      }
    },
  }

  async function take(businessId: number, name: RunName, holder: string): Promise<boolean> {
    const taken = await db.rows(
      `insert into applications.runs as known (owner_business_id, name, holder) values ($1, $2, $3)
       on conflict (owner_business_id, name) do update set holder = excluded.holder, seen_at = now()
         where known.seen_at < now() - $4::interval
       returning name`,
      [businessId, name, holder, patience],
    )
    return taken.length > 0
  }
}

/** Nobody takes the run over before this transaction ends, while its server may still renew it. */
async function hold(db: Db, holder: string) {
  const held = await db.rows('select name from applications.runs where holder = $1 for key share', [holder])
  if (!held.length) throw new RunLost()
}
