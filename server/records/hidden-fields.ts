/**
 * Whoever may filter by a field can find out its value by asking often enough. So what a caller does not see of a record may
 * not decide either whether he finds it.
 */
import type { DoctypeArgs, FieldDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { FieldRead } from 'expressions/compile/sql'
import { fieldId, folderPlan } from './folder-plan'
import { mayOnAll, ruleCondition } from './rights'
import { shownFields } from './shown-fields'

/** Planners look for guards by choices, and pickers narrow their records by them. Everything else can be guessed bit by bit. */
const choiceTypes = ['select', 'docpicker', 'radio', 'switch', 'categories']
const columns = ['id', 'name', 'txnDate', 'createdBy']

/**
 * Tells the hidden fields of a business's folders for one caller, as far as they can be guessed. Choices are open to whoever lists the
 * folder in his own firm. To a customer they would tell the religion of each guard.
 */
export function hiddenFields(doctypes: VyxDoctypes, args: DoctypeArgs): (folderId: string, field: FieldDef) => boolean {
  const isVisible = visibleFields(doctypes, args)
  const isOpenChoice = (folderId: string, { type = 'text' }: FieldDef) =>
    choiceTypes.includes(type) && !args.shared && mayOnAll(doctypes, args, folderId, 'list')
  return (folderId, field) => !isVisible(folderId, fieldId(field)) && !isOpenChoice(folderId, field)
}

/** Tells which fields travel with a record that somebody picked, for one caller. */
export function visibleFields(doctypes: VyxDoctypes, args: DoctypeArgs): (folderId: string, id: string) => boolean {
  const visible = new Map<string, ReadonlySet<string> | 'all'>()

  return (folderId, id) => {
    if (columns.includes(id)) return true
    if (!visible.has(folderId)) visible.set(folderId, visibleIn(folderId))
    const shown = visible.get(folderId)
    return shown === 'all' || shown?.has(id) === true
  }

  function visibleIn(folderId: string): ReadonlySet<string> | 'all' {
    const folder = folderPlan(doctypes, args, folderId)
    if (!folder) return new Set()
    if (ruleCondition(doctypes, args, folderId, 'view') === true) return 'all'
    const { inList, inPickers } = shownFields(doctypes, args, folder)
    return mayOnAll(doctypes, args, folderId, 'list') ? inList : inPickers
  }
}

/**
 * Whether a text computes with records of a folder that the caller cannot list. All of them are searched before it is known who
 * picked them, and a number that grows too large ends the search: this would tell him their names.
 */
export function computesUnseen(doctypes: VyxDoctypes, args: DoctypeArgs, reads: FieldRead[]): boolean {
  const seesAll = (id: string) => mayOnAll(doctypes, args, id, 'list') || ruleCondition(doctypes, args, id, 'view') === true
  return reads.some(({ doctypeId, reach, canFail }) => canFail && reach === 'searched' && !seesAll(doctypeId))
}
