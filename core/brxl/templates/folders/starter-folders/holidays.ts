/** The days on which the business observes a holiday: the date of the record, and its name. */
import { ordinary, standardTxns, starterFolder } from './starter-folder'

export const holidays = starterFolder(() => ({
  row: {
    id: 'holidays',
    label: 'Business Holidays',
    ...ordinary,
    allowOfflineOperation: false,
    printPreviewTemplate: '',
  },

  fields: [],

  txns: [...standardTxns('holidays')],
}))
