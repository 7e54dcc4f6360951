/** The address book: the accounts that a business deals with, and the members of its team. */
import type { ClientConfig, DoctypeModule, QueryFn, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { folderKind, storedIn } from '../../components/kind/folder-kind'
import { reportFields } from '../../components/reports/report'
import { reportConfigFields } from '../../components/reports/report-config'
import { kindTxns } from '../../components/txns/kind-txns'
import { addressbookFields, contactFields } from './addressbook-fields'
import { addressbookMenu } from './addressbook-menu'
import { addressbookTxns } from './addressbook-txns'
import { userInputFromImportRow } from './contact-import'

const clientConfig: ClientConfig = {
  partials: { list: 'addressbook-list.html', edit: 'addressbook-details.html', print: 'print-document.html' },
  urls: { list: '/txn/list', txn: '/txn/apply', report: '/reports/addressbook' },
}

const serverConfig = storedIn('addressbook')

export function createAddressbookDoctype(vyxDoctypes: VyxDoctypes): DoctypeModule {
  // One description serves both `folderKind` and `kindTxns` below, so the general queries and the
  // handler lookup work from the same fields and transactions.
  const kind = { clientConfig, serverConfig, ownFields: contactFields, atxns: addressbookTxns }
  const fields = addressbookFields(vyxDoctypes)
  const { reportOnFields } = fields

  // The route is the one contact field that numbers are drawn from. The filter runs on the
  // reportable fields, so a route that lost its `includeInReports` would leave the list empty.
  const numerics: QueryFn = (args) => (inputs) => reportOnFields(args)(inputs).filter(({ id }) => id === 'route')

  // Where two of these name the same query, the later one wins. The spreads therefore come before
  // the queries that are meant to replace theirs; moving `folderKind` to the end would let its
  // general ones take over.
  return {
    queries: {
      ...folderKind(vyxDoctypes, kind),
      ...fields,
      // Contacts are reported on by the ways of the team, as employees are.
      reportConfigFields: (args) => (inputs) =>
        reportConfigFields(args)({ ...inputs, doctypeId: 'employees' }, { numericsData: numerics(args)(inputs) }),
      reportFields: reportFields(vyxDoctypes),
      ...kindTxns(vyxDoctypes, kind, ['txnPostHandler']),
      appMenu: addressbookMenu(vyxDoctypes),
      userInputFromImportRow,
    },
  }
}
