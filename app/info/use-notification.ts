import { markNotification, type Notification } from 'app/data/notifications'
import { useServices } from 'app/services'
import { usePage } from 'app/shell/page'
import { computed } from 'vue'

/** The message that a page shows. Opening the page marks it as read. */
export function useNotification() {
  const services = useServices()
  const { close, options } = usePage<{ row: Notification }>()
  const notification = computed(() => ({ ...(services.vyxRowset.follow(options.row) as Notification) }))

  // Nobody waits for the mark. Without it the message stays unread until it is opened again.
  if (!notification.value.attributes.read) markNotification(services, options.row, { read: true }).catch(() => {})

  return {
    notification,
    close,
    /** Notes that the person has answered, so that nothing is asked again. */
    answered: () => markNotification(services, options.row, { allowUserAction: false }),
  }
}
