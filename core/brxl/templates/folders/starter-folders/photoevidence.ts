/** Photographs that guards take at a customer's site. They stay as they were taken. */
import {
  admin,
  createTxn,
  editTxn,
  guards,
  inNeither,
  listTxn,
  location,
  media,
  nobody,
  ordinary,
  picker,
  savedView,
  starterFolder,
  team,
  txn,
  viewTxn,
} from './starter-folder'

/** A record holds its creator as a list of one. Where only his id or his record is at hand, that counts as well. */
const creator = 'createdBy == env.employee.id or createdBy.id == env.employee.id or createdBy[0].id == env.employee.id'

export const photoevidence = starterFolder(() => ({
  row: {
    id: 'photoevidence',
    label: 'Photo Evidence',
    ...ordinary,
    allowOfflineOperation: false,
    disableTxnDateSelection: true,
  },

  fields: [
    media('photo', 'Photo', { ...inNeither, defaults: null, displayOrder: 2 }),
    location('location', 'Location', { ...inNeither, defaults: null, displayOrder: 3 }),
    picker('customer', 'Customer', 'customerId', {
      ...inNeither,
      displayOrder: 4,
      textFields: { name: true },
      valueField: 'id',
      primaryFilterId: 'name',
    }),
  ],

  txns: [
    createTxn({ permissions: guards, txnWorkerHandler: 'vyx_photo_evidence_create' }),
    editTxn({ permissions: nobody }),
    viewTxn({
      permissions: `${admin} or (${creator})`,
      sharedGroups: ['buyers'],
      sharedPermissions: 'env.partner.id == customer[0].id',
    }),
    listTxn({ permissions: team }),
    txn('delete', 'Delete', { permissions: nobody }),
  ],

  filterConfigs: [savedView('photoevidence', 'Photo Evidence', { brixel: 'createdBy == env.employee.id' })],
}))
