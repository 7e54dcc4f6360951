import type { Services } from 'app/services'
import { type Contacts, createContacts } from './contacts'
import { type DeviceInfo, readDeviceInfo } from './device-info'

/** The machine that the app runs on: a browser, or the native shell of a phone. */
export interface Device {
  info: DeviceInfo
  isOnline(): boolean
  /** Name of the connection: "WIFI", "CELL_2G", "NONE" ... Absent where the machine does not tell. */
  connectionType(): string | undefined
  contacts: Contacts
}

interface Connection {
  type?: string
  effectiveType?: string
}

export function createDevice({ config }: Services): Device {
  return {
    info: readDeviceInfo(globalThis as never, config.appVersion),
    isOnline: () => globalThis.navigator?.onLine !== false,
    connectionType() {
      const { type, effectiveType } = (globalThis.navigator as { connection?: Connection } | undefined)?.connection ?? {}
      return connectionNames[type ?? ''] ?? connectionNames[effectiveType ?? '']
    },
    contacts: createContacts(),
  }
}

const connectionNames: Record<string, string> = {
  none: 'NONE',
  wifi: 'WIFI',
  ethernet: 'ETHERNET',
  'slow-2g': 'CELL_2G',
  '2g': 'CELL_2G',
  '3g': 'CELL_3G',
  '4g': 'CELL_4G',
}
