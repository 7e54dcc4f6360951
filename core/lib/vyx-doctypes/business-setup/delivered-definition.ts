import type { SettingType } from 'core/brxl/components/resources/stored-definitions'
import { otherFolders, starterFolders } from 'core/brxl/templates/folders/starter-folders'
import { vyxUtility } from 'core/utils/vyx-utility'
import { frozen } from 'core/utils/vyx-utility/frozen'
import type { FieldDef, FolderRow, TxnDef } from '../types'

let folders: Map<string, FolderRow> | undefined

/** Read only: the catalogue is composed once. */
export function deliveredFolder(doctypeId: string): FolderRow | undefined {
  folders ??= new Map([...starterFolders(), ...otherFolders()].map(({ doctypeId: id, config }) => [id, frozen(config)]))
  return folders.get(doctypeId)
}

/** False for a folder that a business made itself. */
export const isDeliveredFolder = (doctypeId: string) => deliveredFolder(doctypeId) !== undefined

/** A field or transaction as it came with its folder. Nothing for what a business added itself. */
export function deliveredDefinition(doctypeId: string, type: SettingType, id: string): FieldDef | TxnDef | undefined {
  const folder = deliveredFolder(doctypeId)
  return vyxUtility.getObjectValueByKey<FieldDef | TxnDef>(type === 'field' ? folder?.customField : folder?.txn, [id]) ?? undefined
}
