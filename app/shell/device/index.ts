import type { Services } from 'app/services'
import { type BarcodeScanner, createBarcodeScanner } from './barcode'
import { type Camera, createCamera } from './camera'
import { type Contacts, createContacts } from './contacts'
import { type DeviceInfo, readDeviceInfo } from './device-info'
import { createFiles, type DeviceFiles } from './files'
import { createPosition, type Position } from './position'

export type { PictureOptions } from './camera'

/** The machine that the app runs on: a browser, or the native shell of a phone. */
export interface Device {
  info: DeviceInfo
  isOnline(): boolean
  /** Name of the connection: "WIFI", "CELL_2G", "NONE" ... Absent where the machine does not tell. */
  connectionType(): string | undefined
  contacts: Contacts
  position: Position
  camera: Camera
  barcode: BarcodeScanner
  files: DeviceFiles
}

interface Connection {
  type?: string
  effectiveType?: string
}

export function createDevice(services: Services): Device {
  return {
    info: readDeviceInfo(globalThis as never, services.config.appVersion),
    isOnline: () => globalThis.navigator?.onLine !== false,
    connectionType() {
      const { type, effectiveType } = (globalThis.navigator as { connection?: Connection } | undefined)?.connection ?? {}
      return connectionNames[type ?? ''] ?? connectionNames[effectiveType ?? '']
    },
    contacts: createContacts(),
    position: createPosition(),
    camera: createCamera(services),
    barcode: createBarcodeScanner(),
    files: createFiles(),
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
