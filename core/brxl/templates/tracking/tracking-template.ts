/** The generic document folder: the kind of nearly every folder of a business. */
import type { ClientConfig, DoctypeModule, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { answering } from '../../components/answering'
import { folderSettings, storedIn } from '../../components/kind/folder-kind'
import { recordChartFields, recordChartSettings } from '../../components/reports/record-charts'
import { reportFields } from '../../components/reports/report'
import { getCustomReportOnFields, reportConfigFields } from '../../components/reports/report-config'
import { enumFilters } from '../../components/resources/saved-filters'
import { folderRowOf } from '../../components/settings'
import { kindTxns } from '../../components/txns/kind-txns'
import { txnEditorFields, txnPostValue } from '../../components/txns/txn-editor'
import { trackingFields } from './tracking-fields'
import { emailFields, gstReportFilters } from './tracking-forms'
import { trackingMenu } from './tracking-menu'
import { trackingTxns } from './tracking-txns'

const clientConfig: ClientConfig = {
  partials: { list: 'tracking-list.html', edit: 'tracking-details.html', print: 'print-document.html' },
  urls: { list: '/txn/list', txn: '/txn/apply', report: '/reports/docs' },
}

const serverConfig = storedIn('docs', 'vyx_docs_list')

export function createTrackingTemplate(vyxDoctypes: VyxDoctypes): DoctypeModule {
  return {
    queries: {
      ...trackingFields(vyxDoctypes),
      clientConfig: answering(clientConfig),
      serverConfig: answering(serverConfig),
      reportOnFields: getCustomReportOnFields,
      reportConfigFields: (args) => (inputs) => reportConfigFields(args)(inputs, { numericsData: getCustomReportOnFields(args)(inputs) }),
      reportFields: reportFields(vyxDoctypes),
      recordChartFields: recordChartFields(vyxDoctypes),
      recordChartSettings: recordChartSettings(vyxDoctypes),
      enumFilters: (args) => (inputs) => enumFilters(args)(inputs).map((saved) => ({ ...saved, name: saved.filterParams.title })),
      constraints: (args) => (inputs) => folderRowOf(args, inputs.doctypeId)?.constraints,
      appMenu: trackingMenu(vyxDoctypes),
      emailFields,
      gstReportFilters,
      appSettings: folderSettings,
      txnEditorFields,
      txnPostValue,
      ...kindTxns(vyxDoctypes, { atxns: trackingTxns, clientConfig }, [
        'permittedTxns',
        'txns',
        'editableTxns',
        'shareableTxns',
        'txnClientHandler',
        'txnServerHandler',
        'txnWorkerHandler',
        'txnPostHandler',
        'userInputFields',
      ]),
    },
  }
}
