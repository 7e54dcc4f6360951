import type { Services } from 'app/services'
import { currentPosition } from '../tracking'
import { phoneScanner } from './barcode'
import { phoneContacts } from './contacts'
import { readIdentity } from './identity'
import type { Device } from './index'
import { createPhoneFiles } from './phone-files'
import { createPosition } from './position'
import { createPush } from './push'
import { createStorage } from './storage'

/** What a phone does in place of a browser, and what it alone can do. Browsers never load this. */
export const createPhoneAbilities = (services: Services) =>
  ({
    contacts: phoneContacts,
    barcode: phoneScanner,
    files: createPhoneFiles(services),
    // It asks for its GPS first.
    position: { ...createPosition(), current: () => currentPosition(services) },
    storage: createStorage(),
    push: createPush(services),
    identity: readIdentity,
  }) satisfies Partial<Device>
