import { useServices } from 'app/services'
import type { Dialogs } from 'app/shell/dialogs'
import { usePage } from 'app/shell/page'
import type { FormPart, RecordForm } from './record-form'

/** The same question as for the changes of a sheet. */
const question = { message: 'Do you want to save your changes ?', yes: 'Save', no: 'Discard' }
/** What is on its way can no longer be discarded. */
const questionWhileSaving = { message: 'Your changes are being saved. Do you want to leave this page ?', yes: 'Leave' }

interface UnsavedWork {
  hasChanges(): boolean
  /** Says whether it has saved. */
  save(): Promise<boolean>
  /** The save that is under way. */
  saving(): Promise<unknown> | undefined
}

/**
 * Nobody loses what he has typed by leaving. Gives the `mayLeave` of a page: it asks while there are changes. Before the browser
 * itself leaves, `useOpenWork` asks.
 */
export function useUnsavedWork({ hasChanges, save, saving }: UnsavedWork): () => Promise<boolean> {
  const { dialogs, loader } = useServices()
  const { close } = usePage()
  return async () => {
    if (!hasChanges()) return true
    const underWay = saving()
    if (underWay) {
      const leaves = await dialogs.showChoice({ ...questionWhileSaving, until: underWay })
      if (leaves) loader.hide()
      return leaves === true || !hasChanges()
    }
    return settleChanges(dialogs, { hasChanges, save: saveAndClose, undo() {} })
  }

  /** Also when nobody leaves in the end: a new record that stays open would be stored once more. */
  async function saveAndClose(): Promise<boolean> {
    const isSaved = await save()
    if (isSaved) close()
    return isSaved
  }
}

/** The same for one form. */
export function useUnsavedForm(form: RecordForm, { keep, isHalfTyped }: { keep(): Promise<unknown>; isHalfTyped(): boolean }) {
  return useUnsavedWork({
    hasChanges: () => form.hasChanges() || isHalfTyped(),
    save: async () => (await keep()) !== undefined,
    saving: () => form.saving,
  })
}

/** Before something else is done with what is edited: changes are saved or taken back. False when the user would rather stay. */
export async function settleChanges(
  dialogs: Dialogs,
  { hasChanges, save, undo }: Pick<UnsavedWork, 'hasChanges' | 'save'> & { undo(): unknown },
): Promise<boolean> {
  if (!hasChanges()) return true
  const wantsToSave = await dialogs.showChoice(question)
  if (wantsToSave) return save()
  if (wantsToSave === false) undo()
  return wantsToSave === false
}

/** The back control of a page on which part of a record is edited. What was entered stays, or is taken back. */
export function usePartBack(form: FormPart, save: () => unknown): () => Promise<unknown> {
  const { dialogs } = useServices()
  const { close } = usePage()
  return async () => {
    const wantsToSave = form.hasChanges() && (await dialogs.showChoice(question))
    if (wantsToSave === undefined) return
    if (wantsToSave) return save()
    form.undo()
    return close()
  }
}
