/** Site visit reports: which customer was visited, where, with a photo. They can be written without a connection. */
import {
  createTxn,
  editTxn,
  inFiltersAndReports,
  inNeither,
  listTxn,
  location,
  picker,
  savedView,
  starterFolder,
  team,
  viewTxn,
} from './starter-folder'

export const svr = starterFolder(() => ({
  row: {
    id: 'SVR',
    label: 'Site Visit Reports',
    canDisable: true,
    canShare: true,
    copyFrom: true,
    allowOfflineOperation: true,
    enableOfflineOperation: true,
    disableTxnDateSelection: true,
    iconPath: 'svr.png',
  },

  fields: [
    picker('customerId', 'Customer', 'customerId', { ...inFiltersAndReports, textFields: { name: true }, primaryFilterId: 'name' }),
    picker('photo', 'Photo', 'mediaName', {
      ...inNeither,
      defaults: null,
      textFields: { name: true },
      valueField: 'id',
      primaryFilterId: 'name',
    }),
    location('location', 'Location', { ...inNeither, defaults: null }),
  ],

  txns: [createTxn({ permissions: team }), editTxn({ permissions: team }), viewTxn({ permissions: team }), listTxn({ permissions: team })],

  filterConfigs: [savedView('mySvr', 'My SVRs', { brixel: 'createdBy == env.employee.id' })],
}))
