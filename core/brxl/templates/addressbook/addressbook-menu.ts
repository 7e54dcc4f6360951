/** The menu of the address book: new contacts, filters, reports and imports. */
import type { AppMenuEntry, QueryFn, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { folderMenu, txnEntry } from '../../components/kind/folder-kind'
import { customFilters, savedViews } from '../../components/resources/saved-filters'
import { customReports } from '../../components/resources/saved-reports'
import { checkPermissionGroups, txnRun } from '../../components/txns/txn-run'
import { addressbookTxns } from './addressbook-txns'

const detailsScreen = 'addressbook-details.html'
const importScreen = 'addressbook-import-contacts.html'

export function addressbookMenu(vyxDoctypes: VyxDoctypes): QueryFn<AppMenuEntry[]> {
  return (args) => (inputs) => {
    const { doctypeId } = inputs
    // Asks the same checks that the transactions themselves are offered by, so an entry shows up
    // exactly when the user may start its transaction.
    const checkTxn = txnRun(vyxDoctypes).checkTxnFn(args)(inputs, { atxns: addressbookTxns })
    // Depends on the groups alone; it is used for the three location entries and has nothing to do
    // with a transaction.
    const seesLocations = checkPermissionGroups(args, ['admin', 'sales-manager'])
    const deviceInfo = args.env?.deviceInfo as { isPhoneApp?: boolean } | undefined
    // Anything but true, a missing `deviceInfo` included, counts as not being the phone app.
    const isPhoneApp = deviceInfo?.isPhoneApp === true

    // The label serves twice, as the name in the menu and as a parameter for the screen.
    const transaction = (txnId: string, label: string) => txnEntry(label, detailsScreen, { txnId, doctypeId, label }, checkTxn(txnId))
    // Needs both: an administrator in a browser gets no import, nor does a sales manager on the
    // phone.
    const contactImport = (name: string, txnId: string, label: string) =>
      txnEntry(name, importScreen, { doctypeId, txnId, label }, isPhoneApp && checkTxn(txnId))
    // Only the name and the path differ between these entries; the check was made once above.
    const locationReport = (name: string, path: string) => ({ name, path, params: { doctypeId }, check: seesLocations })

    // Written in the order shown. An entry whose check fails is not left greyed out but missing: a
    // guard sees just the filter, nearby accounts, saved views and reports.
    return folderMenu(args, inputs, [
      transaction('createAccount', 'Create Account'),
      transaction('createTeamMember', 'Create Team Member'),
      transaction('applyBusinessSettings', 'Apply Business Settings'),
      { name: 'Filter', path: 'addressbook-list-filters.html', check: true },
      {
        name: 'Accounts Near Me',
        path: 'addressbook-list.html',
        params: { filterParams: { type: 'accounts' }, doctypeId, type: 'customFilter' },
        check: true,
      },
      ...customFilters(args)(inputs),
      ...savedViews(args, inputs, 'addressbook-list.html'),
      { name: 'Reports', path: 'report-config.html', params: { serviceName: 'vyxAddressbookService', doctypeId }, check: true },
      locationReport('Distance and Visit Report', 'addressbook-distance-visit.html'),
      ...customReports(args)(inputs),
      locationReport('User Tracking Report', 'team-route-report.html'),
      locationReport('Location Dashboard', 'team-dashboard.html'),
      contactImport('Import As Accounts', 'importAccounts', 'Import Accounts'),
      contactImport('Import As Team', 'importTeam', 'Import Team'),
    ])
  }
}
