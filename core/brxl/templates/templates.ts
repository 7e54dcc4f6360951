/** The kinds of folder, by the id that a folder's `templateId` names. */
import type { DoctypeFactory } from 'core/lib/vyx-doctypes'
import { createAddressbookDoctype } from './addressbook/addressbook-doctype'
import { createDevicesDoctype } from './devices/devices-doctype'
import { createFoldersDoctype } from './folders/folders-doctype'
import { createGroupsDoctype } from './groups/groups-doctype'
import { createMediaDoctype } from './media/media-doctype'
import { createProductsDoctype } from './products/products-doctype'
import { createResourcesDoctype } from './resources/resources-doctype'
import { createTrackingTemplate } from './tracking/tracking-template'

export const templates: Record<string, DoctypeFactory> = {
  folders: createFoldersDoctype,
  resources: createResourcesDoctype,
  tracking: createTrackingTemplate,
  products: createProductsDoctype,
  media: createMediaDoctype,
  groups: createGroupsDoctype,
  devices: createDevicesDoctype,
  addressbook: createAddressbookDoctype,
}
