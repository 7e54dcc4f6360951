import type { Services } from './services'
import { useServices } from './use-services'

/**
 * A service that only some rooms need: one for each running app, made when it is first asked for, and loaded with its room.
 *
 *     export const useMediaFiles = perApp(createMediaFiles)
 *
 * A component calls `useMediaFiles()`, other code hands its services over: `useMediaFiles(services)`.
 */
export function perApp<Service>(create: (services: Services) => Service): (services?: Services) => Service {
  const made = new WeakMap<Services, Service>()
  return (services = useServices()) => {
    if (!made.has(services)) made.set(services, create(services))
    return made.get(services)!
  }
}
