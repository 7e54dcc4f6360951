import type { Services } from 'app/services'
import type { TxnDef } from 'core/lib/vyx-doctypes'

const labels = { AV: 'Attendance Verification', photoevidence: 'Photo Evidence' }
const minute = 60_000
/** A guard verifies his attendance at most once in this time. */
const pauseMinutes = 30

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

/** Why the next verification has to wait. `last` is the server's time of the one before. */
export function pauseRefusal(last: string | undefined, now: number): string | undefined {
  const elapsed = now - new Date(/^\d+$/.test(last ?? '') ? Number(last) : (last ?? '')).getTime()
  if (elapsed < 0) return 'Please correct date or time in your phone!'
  const wait = Math.round(pauseMinutes - elapsed / minute)
  return wait >= 1 ? ` Next AV can be submitted after ${wait} minutes !` : undefined
}
