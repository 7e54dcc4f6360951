import { createDoctypes, type VyxDoctypes } from 'core/lib/vyx-doctypes'
import { createProgress, type Progress } from './accounts/progress'
import type { Config } from './config'
import type { Db } from './db'
import { createOutbox, type Outbox } from './outbox'
import { createSettings, type Settings } from './settings'

/** What every route may use; made once when the server starts. */
export interface System {
  config: Config
  db: Db
  doctypes: VyxDoctypes
  settings: Settings
  outbox: Outbox
  progress: Progress
}

export function createSystem(config: Config, db: Db): System {
  return {
    config,
    db,
    doctypes: createDoctypes({ homeBusinessId: config.homeBusinessId }),
    settings: createSettings(),
    outbox: createOutbox(config),
    progress: createProgress(db),
  }
}
