import type { Services } from 'app/services'
import { type BackgroundLocation, createBackgroundLocation } from './background-location'
import type { BarcodeScanner } from './barcode'
import { type Camera, createCamera } from './camera'
import { type Connection, createConnection } from './connection'
import type { Contacts } from './contacts'
import { type DeviceInfo, readDeviceInfo } from './device-info'
import { browserFiles, type DeviceFiles } from './files'
import type { Identity } from './identity'
import { createPosition, type Position } from './position'
import type { Push } from './push'
import type { Storage } from './storage'

/** The machine that the app runs on: a browser, or the native shell of a phone. */
export interface Device extends Connection {
  info: DeviceInfo
  contacts: Contacts
  position: Position
  backgroundLocation: BackgroundLocation
  camera: Camera
  barcode: BarcodeScanner
  files: DeviceFiles
  /** Only phones have the following. */
  storage?: Storage
  push?: Push
  identity?(): Promise<Identity>
}

/** As a browser has it. The start of the phone app adds what `phone.ts` names. */
export function createDevice(services: Services): Device {
  const info = readDeviceInfo(globalThis as never, services.config.appVersion)
  return {
    info,
    ...createConnection(info.isPhoneApp),
    contacts: { isThere: false, pick: async () => undefined },
    position: createPosition(),
    backgroundLocation: createBackgroundLocation(services, info.isPhoneApp),
    camera: createCamera(services),
    barcode: { isThere: false, scan: async () => ({}) },
    files: browserFiles,
  }
}
