import { useServices } from 'app/services'
import { onScopeDispose } from 'vue'
import type { AppEvents } from './events'

/** Listens for as long as the component lives. */
export function useEvent<Name extends keyof AppEvents>(name: Name, listener: (payload: AppEvents[Name]) => void) {
  onScopeDispose(useServices().events.on(name, listener))
}
