import type { BusinessDoctypes } from 'app/data/business-doctypes'
import { useServices } from 'app/services'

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
