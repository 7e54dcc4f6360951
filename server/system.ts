import { createDoctypes, type VyxDoctypes } from 'core/lib/vyx-doctypes'
import { createProgress, type Progress } from './accounts/progress'
import type { Config } from './config'
import type { Db } from './db'
import { createFiles, type Files } from './files'
import { workOf } from './folders'
import { logInLines } from './log'
import { createOutbox, type Outbox } from './outbox'
import { createRuns, type Runs } from './runs'
import { createSettings, type Settings } from './settings'
import { type Author, type Firm, inFirm } from './txns/firm'

/** What every route may use; made once when the server starts. */
export interface System {
  config: Config
  db: Db
  doctypes: VyxDoctypes
  settings: Settings
  files: Files
  outbox: Outbox
  progress: Progress
  runs: Runs
  /** What a folder does of its own. */
  workOf: typeof workOf
  /** Works with the records of a firm, where nobody has posted a transaction. */
  inFirm<Result>(businessId: number, work: (firm: Firm) => Promise<Result>, author: Author): Promise<Result>
}

export function createSystem(config: Config, db: Db): System {
  logInLines()
  const system: System = {
    config,
    db,
    doctypes: createDoctypes({ homeBusinessId: config.homeBusinessId }),
    settings: createSettings(),
    files: createFiles(config, db),
    outbox: createOutbox(config),
    progress: createProgress(db),
    runs: createRuns(db),
    workOf,
    inFirm: (businessId, work, author) => inFirm(system, businessId, work, author),
  }
  return system
}
