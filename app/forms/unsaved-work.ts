import { useServices } from 'app/services'
import { onScopeDispose } from 'vue'
import type { FormPart, RecordForm } from './record-form'

/** The same question as for the changes of a sheet. */
const question = { message: 'Do you want to save your changes ?', yes: 'Save', no: 'Discard' }
/** What is on its way can no longer be discarded. */
const questionWhileSaving = { message: 'Your changes are being saved. Do you want to leave this page ?', yes: 'Leave' }

/**
 * Nobody loses what he has typed by leaving. Gives the `mayLeave` of a page: it asks while there are changes. `save` says
 * whether it has saved. Before the browser itself leaves, it asks in its own way.
 */
export function useUnsavedWork({ hasChanges, save }: { hasChanges(): boolean; save(): Promise<boolean> }): () => Promise<boolean> {
  const { dialogs, loader, progress } = useServices()
  let isDropped = false
  const warn = (event: Event) => !isDropped && hasChanges() && event.preventDefault()
  addEventListener('beforeunload', warn)
  onScopeDispose(() => removeEventListener('beforeunload', warn))

  return async () => {
    if (!hasChanges()) return true
    if (loader.shown || progress.shown) {
      isDropped = (await dialogs.showChoice(questionWhileSaving)) === true
      return isDropped
    }
    const wantsToSave = await dialogs.showChoice(question)
    isDropped = wantsToSave === false
    return wantsToSave ? save() : isDropped
  }
}

/** The same for a page that is one form: `page` is its property page. */
export function useUnsavedForm(form: () => RecordForm, page: () => { keep(): Promise<unknown>; isHalfTyped(): boolean } | null) {
  return useUnsavedWork({
    hasChanges: () => form().hasChanges() || page()?.isHalfTyped() === true,
    save: async () => (await page()!.keep()) !== undefined,
  })
}

/** The back control of a page on which part of a record is edited. What was entered stays, or is taken back. */
export function usePartBack(form: FormPart, save: () => unknown): () => Promise<unknown> {
  const { dialogs, navigator } = useServices()
  return async () => {
    const wantsToSave = form.hasChanges() && (await dialogs.showChoice(question))
    if (wantsToSave === undefined) return
    if (wantsToSave) return save()
    form.undo()
    return navigator.pop()
  }
}
