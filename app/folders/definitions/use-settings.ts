import type { BusinessDoctypes } from 'app/data/business-doctypes'
import type { RecordForm } from 'app/forms/record-form'
import { type Services, useServices } from 'app/services'
import { vyxUtility } from 'core/utils/vyx-utility'

/** Before a definition is saved as a whole: what a colleague has changed since it was opened stays, unless it was changed here as well. */
export async function takeOverNewest({ vyxShell }: Services, form: RecordForm, stored: () => object | undefined) {
  await vyxShell.refreshSettings()
  const newest = stored()
  if (!newest) throw new Error(`"${form.record.label}" does not exist any more. Somebody else has deleted it.`)
  form.takeOver(vyxUtility.clone(newest) as Record<string, unknown>)
}

/** For pages on which the settings of the business are changed. A tab may be open since the morning, so they are fetched anew. */
export function useSettings() {
  const { dialogs, loader, vyxDoctypeService, vyxShell } = useServices()
  const { businessId } = vyxShell.getEnv()
  vyxShell.refreshSettings().catch(dialogs.showAlert)

  return {
    businessId,
    /** Follows the settings wherever something is computed with it. */
    doctypes: (): BusinessDoctypes => vyxDoctypeService.forBusiness(businessId),
    /** Opens an editor with the entry as it is stored now. */
    async openFresh(open: () => unknown) {
      try {
        await loader.during(vyxShell.refreshSettings())
        await open()
      } catch (failure) {
        await dialogs.showAlert(failure as Error)
      }
    },
  }
}
