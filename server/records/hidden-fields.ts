/**
 * Whoever may filter by a field can find out its value by asking often enough. So what a caller does not see of a record may
 * not decide either whether he finds it.
 */
import type { DoctypeArgs, FieldDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { type ExprNode, type FunctionNode, parse, processNodes } from 'expressions/parse'
import { fieldId, folderPlan } from './folder-plan'
import { mayOnAll, ruleCondition } from './rights'
import { shownFields } from './shown-fields'
import { pickedFolder } from './values'

/** Choices tell little, and pickers narrow their records by them. Everything else can be guessed bit by bit. */
const choiceTypes = ['select', 'docpicker', 'radio', 'switch', 'categories']
const columns = ['id', 'name', 'txnDate', 'createdBy']

/** Tells the hidden fields of a business's folders for one caller. */
export function hiddenFields(doctypes: VyxDoctypes, args: DoctypeArgs): (folderId: string, field: FieldDef) => boolean {
  const visible = new Map<string, ReadonlySet<string> | 'all'>()

  return (folderId, field) => {
    const id = fieldId(field)
    if (columns.includes(id) || choiceTypes.includes(field.type ?? 'text')) return false
    if (!visible.has(folderId)) visible.set(folderId, visibleIn(folderId))
    const shown = visible.get(folderId)
    return shown !== 'all' && !shown?.has(id)
  }

  function visibleIn(folderId: string): ReadonlySet<string> | 'all' {
    const folder = folderPlan(doctypes, args, folderId)
    if (!folder || ruleCondition(doctypes, args, folderId, 'view') === true) return 'all'
    const { inList, inPickers } = shownFields(doctypes, args, folder)
    return mayOnAll(doctypes, args, folderId, 'list') ? inList : inPickers
  }
}

interface Place {
  /** Missing for the lines of a list, whose columns are seen with the list. */
  folderId?: string
  fields: FieldDef[]
}

/** The fields that a condition reads, each with its folder, also behind pickers. */
export function fieldsRead(
  doctypes: VyxDoctypes,
  args: DoctypeArgs,
  folderId: string,
  text: string,
): [folderId: string, field: FieldDef][] {
  const read: [string, FieldDef][] = []
  const placeOf = (id: string): Place => ({ folderId: id, fields: folderPlan(doctypes, args, id)?.fields ?? [] })

  processNodes(parse(text), (node, enclosing) => {
    if (node.type === 'Identifier') follow(node.value, enclosing, true)
  })
  return read

  /** The place behind a path. */
  function follow(path: string, enclosing: FunctionNode[], isNoted: boolean): Place | undefined {
    const steps = vyxUtility.getPathTokens(path)
    const loop = enclosing.findIndex((each) => elementNames(each).includes(steps[0]))
    const list = loop >= 0 ? enclosing[loop].right.value[0] : undefined
    let place: Place | undefined = placeOf(folderId)
    if (list) {
      steps.shift()
      place = !Array.isArray(list) && list.type === 'Identifier' ? follow(list.value, enclosing.slice(loop + 1), false) : undefined
    }
    for (const step of steps.filter((each) => !/^\d+$/.test(each))) {
      const field: FieldDef | undefined = place?.fields.find((each) => fieldId(each) === step)
      if (!field) return undefined
      if (isNoted && place?.folderId) read.push([place.folderId, field])
      place = field.type === 'recordset' ? { fields: field.recordDef ?? [] } : placeOf(pickedFolder(field))
    }
    return place
  }
}

function elementNames({ right }: FunctionNode): (string | undefined)[] {
  const names = right.value[1]
  return Array.isArray(names) ? names.map(({ value }: ExprNode) => value as string | undefined) : []
}
