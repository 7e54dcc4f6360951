import type { Services } from 'app/services'
import type { TxnDef } from 'core/lib/vyx-doctypes'
import { pauseRefusal } from 'core/utils/vyx-utility/verification-pause'

const labels = { AV: 'Attendance Verification', photoevidence: 'Photo Evidence' }

/** Guards take the photo at once, without the folder's list. */
export async function openPhotoAttendance(services: Services, doctypeId: keyof typeof labels): Promise<void> {
  const { dialogs, localStore, navigator, vyxDoctypeService, vyxShell } = services
  const { businessId } = vyxShell.getEnv()
  const txns = vyxDoctypeService.forBusiness(businessId).ask<TxnDef[]>(doctypeId, 'editableTxns') ?? []
  if (!txns.some(({ id }) => id === 'create')) return
  const refusal = doctypeId === 'AV' ? pauseRefusal(localStore.get('lastAVTime'), Date.now()) : undefined
  if (refusal) return dialogs.showAlert({ message: refusal })
  await navigator.push('partials/av.html', {
    txnId: 'create',
    doctypeId,
    title: '$newTitle',
    row: { attributes: { customFields: {} } },
    targetBusinessId: businessId,
    label: labels[doctypeId],
  })
}
