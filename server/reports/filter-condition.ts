import type { VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { parse, processNodes } from 'expressions/parse'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import { booleanCondition } from 'server/records/rights'
import { Refusal } from 'server/refusal'
import type { ReportRights } from './report-rights'

/** The filter of a report over the folder's own table. An empty one finds every record. */
export function filterCondition(doctypes: VyxDoctypes, folder: Folder, rights: ReportRights, text: string): string[] {
  if (!text) return []
  try {
    const condition = booleanCondition(doctypes, folder.args, folder.id, text)
    rights.checkText(text)
    return [`(${condition})`]
  } catch (failure) {
    if (failure instanceof Refusal) throw failure
    throw new Refusal(422, `Invalid filters\n${pickerHint(folder, text) ?? (failure as Error).message}`)
  }
}

/** People write a filter as they see it in the columns, where a picked record needs no position. */
function pickerHint(folder: Folder, text: string): string | undefined {
  let hint: string | undefined
  try {
    processNodes(parse(text), (node) => {
      const [picker, next, ...rest] = node.type === 'Identifier' ? vyxUtility.getPathTokens(node.value) : []
      const field = folder.fields.find((each) => fieldId(each) === picker)
      if (!hint && next && !/^\d+$/.test(next) && field?.type === 'docpicker')
        hint = `Please write ${[`${picker}[0]`, next, ...rest].join('.')} in place of ${[picker, next, ...rest].join('.')}.`
    })
  } catch {
    return undefined
  }
  return hint
}
