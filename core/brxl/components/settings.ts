/** Reading the business settings, and keeping what is composed from one version of them. */
import type { DoctypeArgs, FolderRow } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'

/** The live entries of a setting type. Copy before changing anything. */
export function readSettings<Entry = unknown>(
  args: DoctypeArgs,
  application: string,
  type: string,
  businessId: number | null = null,
): Record<string, Entry> {
  const path = [application, type, String(businessId ?? args.businessId)]
  return vyxUtility.getObjectValueByKey<Record<string, Entry>>(args.bsettings, path) || {}
}

/** The settings of one folder; none for a system table or an unknown id. */
export function folderRowOf(args: DoctypeArgs, doctypeId: string | null | undefined): FolderRow | undefined {
  if (!doctypeId) return undefined
  return vyxUtility.getObjectValueByKey<FolderRow>(readSettings<FolderRow>(args, 'folders', 'folder'), [doctypeId]) ?? undefined
}

/** The kind that answers for a doctype: its folder's template, else a kind or system table of that very id. */
export function templateIdOf(args: DoctypeArgs, doctypeId: string): string {
  return folderRowOf(args, doctypeId)?.templateId || doctypeId
}

/**
 * Keeps answers per version of the settings, for as long as that version lives. A frozen tree is its owner's promise
 * that it never changes; for any other tree everything is made anew.
 */
export function keptPerSettings<Kept>(): (args: DoctypeArgs, key: string, make: () => Kept) => Kept {
  const versions = new WeakMap<object, Map<string, Kept>>()
  return (args, key, make) => {
    const tree = args.bsettings
    if (!tree || !Object.isFrozen(tree)) return make()
    const answers = versions.get(tree) ?? new Map<string, Kept>()
    versions.set(tree, answers)
    const place = `${args.businessId}/${key}`
    const kept = answers.get(place)
    if (kept !== undefined) return kept
    const answer = make()
    answers.set(place, answer)
    return answer
  }
}
