import {
  createAddressbookService,
  createDevicesService,
  createGroupsService,
  createMediaService,
  createNotificationsService,
  createProductsService,
  createTrackingService,
  type FolderService,
} from 'app/data/folder-service'
import { createDoctypeService, type DoctypeService } from './data/doctypes'
import { createEvents, type Events } from './data/events'
import { createHttp, type Http } from './data/http'
import { createPendingtxnsService, type PendingtxnsService } from './data/offline/pending-txns'
import { createRecords, type Records } from './data/records'
import { createTxnQueue, type TxnQueue } from './data/txn-queue'
import {
  createBusinessesService,
  createFoldersService,
  createUsersService,
  type FoldersService,
  type SystemDoctypeService,
} from './data/users'
import { createRowset, type RowsetStore } from './data/vyx-rowset'
import { createOptionSources, type OptionSources } from './forms/option-sources'
import { type Config, createConfig } from './shell/config'
import { createDevice, type Device } from './shell/device'
import { createDialogs, createLoader, createProgress, type Dialogs, type Loader, type Progress } from './shell/dialogs'
import { createVyxShell, type VyxShell } from './shell/environment'
import { createLocalStore, type LocalStore } from './shell/local-store'
import { createNavigator, type Navigator } from './shell/navigator'
import { createSession, type Session } from './shell/session'
import { createShellLoad, type ShellLoad } from './shell/shell-load'
import { createSignUp, type SignUp } from './shell/sign-up'

export { servicesKey, useServices } from './use-services'

/**
 * Everything that a page or another service can ask for by name. The login page waits for all that is imported here, so these
 * files take single functions from the core (`core/utils/vyx-utility/objects`), never the library as a whole.
 */
export interface Services {
  config: Config
  device: Device
  localStore: LocalStore
  events: Events
  http: Http

  dialogs: Dialogs
  loader: Loader
  progress: Progress
  navigator: Navigator

  session: Session
  shellLoad: ShellLoad
  signUp: SignUp
  vyxShell: VyxShell
  vyxDoctypeService: DoctypeService
  vyxRowset: RowsetStore
  records: Records
  vyxTxnQueueService: TxnQueue
  vyxTrackingService: FolderService
  vyxGroupsService: FolderService
  vyxDevicesService: FolderService
  vyxAddressbookService: FolderService
  vyxProductsService: FolderService
  vyxMediaService: FolderService
  vyxNotificationsService: FolderService
  vyxPendingtxnsService: PendingtxnsService
  optionSources: OptionSources
  vyxUsersService: SystemDoctypeService
  vyxBusinessesService: SystemDoctypeService
  vyxFoldersService: FoldersService
}

const factories: { [Name in keyof Services]: (services: Services) => Services[Name] } = {
  config: createConfig,
  device: createDevice,
  localStore: createLocalStore,
  events: createEvents,
  http: createHttp,

  dialogs: createDialogs,
  loader: createLoader,
  progress: createProgress,
  navigator: createNavigator,

  session: createSession,
  shellLoad: createShellLoad,
  signUp: createSignUp,
  vyxShell: createVyxShell,
  vyxDoctypeService: createDoctypeService,
  vyxRowset: createRowset,
  records: createRecords,
  vyxTxnQueueService: createTxnQueue,
  vyxTrackingService: createTrackingService,
  vyxGroupsService: createGroupsService,
  vyxDevicesService: createDevicesService,
  vyxAddressbookService: createAddressbookService,
  vyxProductsService: createProductsService,
  vyxMediaService: createMediaService,
  vyxNotificationsService: createNotificationsService,
  vyxPendingtxnsService: createPendingtxnsService,
  optionSources: createOptionSources,
  vyxUsersService: createUsersService,
  vyxBusinessesService: createBusinessesService,
  vyxFoldersService: createFoldersService,
}

/** Each service is made when it is first asked for. Tests hand in their own in place of some. */
export function createServices(given: Partial<Services> = {}): Services {
  const services = { ...given } as Services
  for (const name of Object.keys(factories) as (keyof Services)[]) {
    if (name in given) continue
    Object.defineProperty(services, name, {
      configurable: true,
      enumerable: true,
      get() {
        const value = factories[name](services)
        Object.defineProperty(services, name, { value, enumerable: true })
        return value
      },
    })
  }
  return services
}
