/** What a phone does with push messages. A tap on one opens the record that it tells of. */
import { folderRef } from 'app/data/folder-ref'
import { isFolderService } from 'app/data/folder-service'
import { perApp } from 'app/per-app'
import type { Services } from 'app/services'
import type { PushMessage } from './device/push'

const usePushMessages = perApp((services) => {
  const { events } = services
  /** Until the first page stands. */
  const pendingNotifications: PushMessage[] = []
  let shellLoaded = false
  events.on('vyxPushNotificationReceived', (message) => openLinkedRecord(services, message))
  return { onPushNotification, processPendingNotifications }

  function onPushNotification({ title, message, additionalData }: PushMessage) {
    if (shellLoaded) events.broadcast('vyxPushNotificationReceived', { ...additionalData, title, message })
    else pendingNotifications.push({ title, message, additionalData: { ...additionalData, foreground: false } })
  }

  /** Only the last one opens: on that somebody tapped last. */
  function processPendingNotifications() {
    shellLoaded = true
    const last = pendingNotifications.splice(0).at(-1)
    if (last) onPushNotification(last)
  }
})

/** At the beginning of the start, so that the message that has started the app is not missed. Without messages the app works too. */
export async function followPushMessages(services: Services) {
  const { onPushNotification } = usePushMessages(services)
  await services.device.push?.follow(onPushNotification).catch((failure) => console.warn('Messages are not heard:', failure))
}

/** At the end of the start. */
export const processPendingNotifications = (services: Services) => usePushMessages(services).processPendingNotifications()

async function openLinkedRecord(services: Services, { foreground, deepLink }: Record<string, unknown>) {
  const link = foreground ? undefined : readLink(deepLink)
  if (!link || !services.session.isLoggedIn()) return
  try {
    const folder = services[link.serviceName].forFolder(folderRef(link.doctypeId))
    const row = await services.loader.during(folder.getRow(link.id))
    await folder.openRowDetails(row, link.txnId, `${folder.label} ${link.id}`)
  } catch (failure) {
    console.error('The record of a message could not be opened.', failure)
  }
}

/** The record that a message names, as a record or its JSON text. Nothing for a damaged link, or one that leads anywhere else. */
function readLink(given: unknown) {
  const link = (typeof given === 'string' ? parsed(given) : given) as Record<string, unknown> | null | undefined
  const { serviceName, doctypeId, txnId, id } = link ?? {}
  const isComplete = typeof doctypeId === 'string' && typeof txnId === 'string' && (typeof id === 'number' || typeof id === 'string')
  return isComplete && isFolderService(serviceName) ? { serviceName, doctypeId, txnId, id } : undefined
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
