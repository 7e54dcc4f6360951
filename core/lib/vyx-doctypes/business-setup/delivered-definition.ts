import type { SettingType } from 'core/brxl/components/resources/stored-definitions'
import { otherFolders, starterFolders } from 'core/brxl/templates/folders/starter-folders'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { FieldDef, TxnDef } from '../types'

/** A field or transaction as it came with its folder. Nothing for what a business added itself. */
export function deliveredDefinition(doctypeId: string, type: SettingType, id: string): FieldDef | TxnDef | undefined {
  const folder = [...starterFolders(), ...otherFolders()].find((each) => each.config.id === doctypeId)?.config
  return vyxUtility.getObjectValueByKey<FieldDef | TxnDef>(type === 'field' ? folder?.customField : folder?.txn, [id]) ?? undefined
}
