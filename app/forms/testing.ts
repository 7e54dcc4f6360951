import type { BusinessDoctypes } from 'app/data/doctypes'
import { folderRef } from 'app/data/folder-ref'
import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { bindDoctypes, compiledFolder, createDoctypes, type FieldDef, type FolderRow } from 'core/lib/vyx-doctypes'
import { createExpressionService } from 'core/utils/vyx-expression'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { FormFolder } from './record-form'

/** A folder of a new business, with fields that a test adds to it. */
export function testFolder(doctypeId: string, customField: Record<string, FieldDef> = {}): FormFolder {
  const library = createDoctypes()
  const args = newBusinessArgs()
  const bsettings = vyxUtility.clone(args.bsettings!)
  const folder = (bsettings.folders!.folder![String(args.businessId)] as Record<string, FolderRow>)[doctypeId]!
  folder.customField = { ...folder.customField, ...customField }
  const ownArgs = { ...args, bsettings: Object.freeze(bsettings) }
  const { fillFilter } = createExpressionService(library)
  const doctypes = {
    ...bindDoctypes(library, ownArgs),
    fillFilter: (context) => fillFilter(context, ownArgs),
    compiledFolder: compiledFolder(library, ownArgs),
  } as BusinessDoctypes
  return { ref: folderRef(doctypeId), doctypes }
}

/** Lets the work of the present turn come to its end. */
export const turn = () => new Promise((resolve) => setTimeout(resolve))
