import { folderRef, inFolder } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import type { Services } from 'app/services'
import { fullPagePath, hasPage } from 'app/shell/pages'
import { type FieldDef, type TxnDef, writtenText } from 'core/lib/vyx-doctypes'
import { vyxExpressionUtils } from 'core/utils/vyx-expression-utils'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { RecordForm, Row } from './record-form'

interface LinkTarget {
  page: string
  options: Row
}

const inputPage = 'txn-ui.html'

/** Where a link of a form leads, with the values that the record has now. Nothing where the user may not go. */
export function linkTarget(services: Services, field: FieldDef, form: RecordForm): LinkTarget | undefined {
  // A run over this record needs a stored one.
  if (field.partial && field.txnId && form.isNew) return undefined
  const target =
    field.dest && field.txnId
      ? txnTarget(services, field, form)
      : { page: field.partial ?? '', options: field.params ?? { row: form.record } }
  return target && hasPage(fullPagePath(target.page)) ? { ...target, page: fullPagePath(target.page) } : undefined
}

function txnTarget(services: Services, field: FieldDef, form: RecordForm): LinkTarget | undefined {
  const { label, src, txnId } = field
  const ref = folderRef(field.dest!, folderRef(field.dest!).businessId ?? form.folder?.ref.businessId)
  const dest = folderService(services, ref)
  const available = dest.doctypes.ask<{ id: string }[]>('folders', 'availableFolders') ?? []
  if (!available.some(({ id }) => id === ref.doctypeId)) return undefined
  // The right to begin counts, whatever a stored record would permit.
  if (!dest.permittedTxns({}).some(({ id }: TxnDef) => id === txnId)) return undefined

  const valuesFrom = (domain: 'txnUserInputs' | 'txnUserInputFilters', text: unknown): Row => {
    const written = writtenText(text as string | null | undefined)
    return written ? (vyxExpressionUtils.lexprExportFn(dest.doctypes, domain, 'obj')(written, src!, ref.doctypeId, form.record) as Row) : {}
  }
  const filterParams = valuesFrom('txnUserInputFilters', field.filters)
  // Without a value to look for, everybody's records would be there.
  if (writtenText(field.filters as string | null | undefined)?.trim() && !vyxUtility.isObjectDirty(filterParams)) return undefined
  const options = {
    label,
    ...inFolder(ref),
    txnId,
    row: valuesFrom('txnUserInputs', field.inputs),
    filterParams,
  }
  return { page: dest.ask<string>('txnClientHandler', { id: txnId }) ?? inputPage, options }
}
