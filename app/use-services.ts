import { type InjectionKey, inject } from 'vue'
import type { Services } from './services'

export const servicesKey: InjectionKey<Services> = Symbol('services')

export function useServices(): Services {
  const services = inject(servicesKey)
  if (!services) throw new Error('No services are provided here.')
  return services
}
