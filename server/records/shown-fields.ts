import { keptPerSettings } from 'core/brxl/components/settings'
import type { DoctypeArgs, FieldDef, ReferencePath, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { markupPaths } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { peopleFolder } from 'server/accounts/employee-accounts'
import { type FolderPlan, fieldId, folderPlan } from './folder-plan'

interface ShownFields {
  /** The ids that the folder's own list row or a picker shows; "all" where the list shows every field. */
  inList: ReadonlySet<string> | 'all'
  inPickers: ReadonlySet<string>
}

const kept = keptPerSettings<ShownFields>()

/** The fields by which people who may not view a record still know it. */
export function shownFields(doctypes: VyxDoctypes, args: DoctypeArgs, folder: FolderPlan): ShownFields {
  return kept(args, folder.id, () => {
    const inPickers = new Set([
      ...(folder.id === peopleFolder ? ['employeeName'] : []),
      ...(folder.row?.referencedBy ?? []).flatMap((reference) => shownByPicker(doctypes, args, reference)),
    ])
    const inRow = folder.row?.rowTemplate ? readByMarkup(folder.row.rowTemplate) : 'all'
    return { inPickers, inList: inRow === 'all' ? 'all' : new Set([...inPickers, ...inRow]) }
  })
}

function shownByPicker(doctypes: VyxDoctypes, args: DoctypeArgs, { doctypeId = '', path, rsPath }: ReferencePath): string[] {
  const fields = folderPlan(doctypes, args, doctypeId)?.fields ?? []
  const list = rsPath && fields.find((field) => fieldPath(field) === rsPath)
  const columnId = path.slice(path.lastIndexOf('.') + 1)
  const picker: FieldDef | undefined = list
    ? list.recordDef?.find((column) => fieldId(column) === columnId)
    : fields.find((field) => fieldPath(field) === path)
  return Object.entries(picker?.textFields ?? {}).flatMap(([id, isShown]) => (isShown === true ? [id] : []))
}

/** A text that reads the custom fields as a whole may show any of them; one that cannot be read shows none. */
function readByMarkup(markup: string): string[] | 'all' {
  const paths = pathsOf(markup).map((path) => vyxUtility.getPathTokens(path.replace(/^attributes\.preview\./, '')))
  if (paths.some(([first, second, id]) => first === 'attributes' && (!second || (second === 'customFields' && !id)))) return 'all'
  return paths.map(([first, second, id]) => (first === 'attributes' ? (second === 'customFields' ? id : second) : first))
}

function pathsOf(markup: string): string[] {
  try {
    return markupPaths(markup)
  } catch {
    return []
  }
}
