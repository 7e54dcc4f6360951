/** Guards show with a photo that they are at work. It is taken at once, without the folder's list. */
import type { Row } from 'app/data/vyx-rowset'
import type { Services } from 'app/services'
import type { TxnDef } from 'core/lib/vyx-doctypes'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { pauseRefusal } from 'core/utils/vyx-utility/verification-pause'
import { loadPage } from './pages'

const labels = { AV: 'Attendance Verification', photoevidence: 'Photo Evidence' }
const confirmations = { AV: 'AV Saved !', photoevidence: 'Photo Evidence Saved !' }

export type PhotoFolder = keyof typeof labels

export const isPhotoFolder = (doctypeId: unknown): doctypeId is PhotoFolder => Object.hasOwn(labels, String(doctypeId))

const page = 'partials/av.html'

export async function openPhotoAttendance(services: Services, doctypeId: PhotoFolder): Promise<void> {
  const { dialogs, localStore, navigator, vyxDoctypeService, vyxShell } = services
  const txns = vyxDoctypeService.forBusiness(vyxShell.getEnv().businessId).ask<TxnDef[]>(doctypeId, 'editableTxns') ?? []
  if (!txns.some(({ id }) => id === 'create')) return navigator.openFolder(doctypeId)
  const refusal = doctypeId === 'AV' ? pauseRefusal(localStore.get('lastAVTime'), Date.now()) : undefined
  if (refusal) return dialogs.showAlert({ message: refusal })
  await navigator.push(page, { doctypeId, label: labels[doctypeId], animation: 'none' })
}

/** On a slow phone the code of the pages and the position are there by the time of the tap. */
export async function preparePhotoAttendance({ device }: Services): Promise<void> {
  await Promise.allSettled([loadPage(page), loadPage('partials/camera.html'), device.position.prepare()])
}

/** A guard is asked for the next photo by the server's time of the last one. */
export async function confirmPhoto({ dialogs, localStore }: Services, doctypeId: PhotoFolder, row?: Row): Promise<void> {
  const time = valuesOf(row).timestamp
  if (doctypeId === 'AV' && time) localStore.set('lastAVTime', time)
  await dialogs.showAlert({ message: confirmations[doctypeId] })
}
