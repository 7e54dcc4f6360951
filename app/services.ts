import { type InjectionKey, inject } from 'vue'
import type { DoctypeService } from './data/doctypes'
import { createEvents, type Events } from './data/events'
import { createHttp, type Http } from './data/http'
import type { RowsetStore } from './data/vyx-rowset'
import { type Config, createConfig } from './shell/config'
import { createDevice, type Device } from './shell/device'
import { createDialogs, createLoader, createProgress, type Dialogs, type Loader, type Progress } from './shell/dialogs'
import type { VyxShell } from './shell/environment'
import { createLocalStore, type LocalStore } from './shell/local-store'
import { createNavigator, type Navigator } from './shell/navigator'
import type { Session } from './shell/session'

/** Everything that a page or another service can ask for by name. */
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
  vyxShell: VyxShell
  vyxDoctypeService: DoctypeService
  vyxRowset: RowsetStore
}

const factories: Partial<{ [Name in keyof Services]: (services: Services) => Services[Name] }> = {
  config: createConfig,
  device: createDevice,
  localStore: createLocalStore,
  events: createEvents,
  http: createHttp,

  dialogs: createDialogs,
  loader: createLoader,
  progress: createProgress,
  navigator: createNavigator,
}

export const servicesKey: InjectionKey<Services> = Symbol('services')

/** Each service is made when it is first asked for. Tests hand in their own in place of some. */
export function createServices(given: Partial<Services> = {}): Services {
  const services = { ...given } as Services
  for (const name of Object.keys(factories) as (keyof Services)[]) {
    if (name in given) continue
    Object.defineProperty(services, name, {
      configurable: true,
      enumerable: true,
      get() {
        const value = factories[name]!(services)
        Object.defineProperty(services, name, { value, enumerable: true })
        return value
      },
    })
  }
  return services
}

export function useServices(): Services {
  const services = inject(servicesKey)
  if (!services) throw new Error('No services are provided here.')
  return services
}
