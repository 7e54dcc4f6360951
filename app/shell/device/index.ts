import { loadCode } from 'app/data/load-code'
import type { Services } from 'app/services'
import { type BackgroundLocation, createBackgroundLocation } from './background-location'
import { type BarcodeScanner, createBarcodeScanner } from './barcode'
import { type Camera, createCamera } from './camera'
import { type Connection, createConnection } from './connection'
import { type Contacts, createContacts } from './contacts'
import { type DeviceInfo, readDeviceInfo } from './device-info'
import { createFiles, type DeviceFiles } from './files'
import { type Identity, readIdentity } from './identity'
import { createPosition, type Position } from './position'
import { createPush, type Push } from './push'
import { createStorage, type Storage } from './storage'

export type { PictureOptions } from './camera'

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

export function createDevice(services: Services): Device {
  const info = readDeviceInfo(globalThis as never, services.config.appVersion)
  return {
    info,
    ...createConnection(info.isPhoneApp),
    contacts: createContacts(info.isPhoneApp),
    position: info.isPhoneApp ? createPhonePosition(services) : createPosition(),
    backgroundLocation: createBackgroundLocation(services, info.isPhoneApp),
    camera: createCamera(services),
    barcode: createBarcodeScanner(info.isPhoneApp),
    files: createFiles(services, info.isPhoneApp),
    ...(info.isPhoneApp && { storage: createStorage(), push: createPush(services), identity: readIdentity }),
  }
}

const importTracking = () => import('../tracking')

/** A phone asks for its GPS first. */
function createPhonePosition(services: Services): Position {
  return { ...createPosition(), current: async () => (await loadCode(importTracking)).currentPosition(services) }
}
