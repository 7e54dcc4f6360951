import { createBusinessDoctypes } from 'app/data/business-doctypes'
import { folderRef } from 'app/data/folder-ref'
import { newBusinessArgs } from 'core/brxl/testing/new-business'
import type { FieldDef, FolderRow } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { FormFolder } from './record-form'

/** A folder of a new business, with fields that a test adds to it. */
export function testFolder(doctypeId: string, customField: Record<string, FieldDef> = {}): FormFolder {
  const args = newBusinessArgs()
  const bsettings = vyxUtility.clone(args.bsettings!)
  const folder = (bsettings.folders!.folder![String(args.businessId)] as Record<string, FolderRow>)[doctypeId]!
  folder.customField = { ...folder.customField, ...customField }
  const ownArgs = { ...args, bsettings: Object.freeze(bsettings) }
  return { ref: folderRef(doctypeId), doctypes: createBusinessDoctypes()(ownArgs) }
}

/** Lets the work of the present turn come to its end. */
export const turn = () => new Promise((resolve) => setTimeout(resolve))
