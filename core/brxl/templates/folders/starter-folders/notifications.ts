/** The inbox of messages. Its doctype brings its own steps. */
import { starterFolder } from './starter-folder'

export const notifications = starterFolder(() => ({
  row: {
    id: 'notifications',
    label: 'Notifications',
    templateId: 'notifications',
    appPath: 'notifications-list.html',
    canDisable: false,
    canShare: false,
    copyFrom: false,
    allowOfflineOperation: false,
  },
  fields: [],
  txns: [],
}))
