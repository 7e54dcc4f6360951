/** The address book, so that a business can add fields to it. It has no tile: administrators find it in the settings. */
import { contactTxns } from '../../addressbook/addressbook-txns'
import { bareTxn, type StarterTxn, starterFolder } from './starter-folder'

export const contacts = starterFolder(() => ({
  row: {
    id: 'addressbook',
    label: 'Contacts',
    templateId: 'addressbook',
    appPath: 'addressbook-list.html',
    canDisable: false,
    canShare: false,
    copyFrom: false,
    allowOfflineOperation: false,
  },
  fields: [],
  // Who may run them is the kind's own rule, until an administrator writes another one.
  txns: contactTxns.map(({ id, check: _check, ...txn }) => bareTxn(id, txn as Partial<StarterTxn>)),
}))
