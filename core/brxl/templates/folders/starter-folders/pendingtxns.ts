/** What was saved on the device without a connection. Its doctype brings its own steps. */
import { starterFolder } from './starter-folder'

export const pendingtxns = starterFolder(() => ({
  row: {
    id: 'pendingtxns',
    label: 'Pending Txns',
    templateId: 'pendingtxns',
    appPath: 'pending-txns-list.html',
    canDisable: false,
    canShare: false,
    copyFrom: false,
    allowOfflineOperation: false,
  },
  fields: [],
  txns: [],
}))
