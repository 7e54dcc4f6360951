/** Who may see the definitions of fields, data sources and sequences. For a business that will hold a row of its own for it. */
import { listTxn, starterFolder, viewTxn } from './starter-folder'

export const resources = starterFolder(() => ({
  row: {
    id: 'resources',
    label: 'Resources',
    templateId: 'resources',
    appPath: 'resources-list.html',
    canDisable: false,
    canShare: true,
    copyFrom: false,
    allowOfflineOperation: false,
  },
  fields: [],
  txns: [viewTxn(), listTxn()],
}))
