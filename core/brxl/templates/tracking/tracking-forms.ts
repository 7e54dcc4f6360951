/** Forms and lists of a generic document folder beside the record itself. */
import type { AppMenuEntry, FieldDef, QueryFn } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { beforeCustomFields, picker, text, textarea } from '../../components/resources/field-builders'

/** The form for sending printed records. */
export const emailFields: QueryFn<FieldDef[]> =
  () =>
  ({ selTxn }) => {
    const whenViewed = { readonlyExpr: String(selTxn === 'view') }
    const recipients = {
      ...whenViewed,
      allowMultipleSelection: true,
      allowSelectAll: true,
      valueField: 'email',
      textFields: { email: true },
      primaryFilterId: 'name',
      doctypeId: 'partners',
      source: { filters: '', rowTemplateUrl: 'partials/tracking-row.html', service: 'vyxTrackingService', doctypeId: 'partners' },
    }
    return beforeCustomFields([
      text('emailFrom', 'From', { readonlyExpr: 'true' }),
      picker('emailTo', 'To', recipients),
      picker('emailCc', 'CC', recipients),
      text('emailSubject', 'Subject', whenViewed),
      textarea('emailBody', 'Message', whenViewed),
    ])
  }

/** The user's own filters for tax reports. */
export const gstReportFilters: QueryFn<AppMenuEntry[]> =
  ({ usettings }) =>
  ({ doctypeId }) => {
    const saved = vyxUtility.getObjectValueByKey<Record<string, unknown>>(usettings, [doctypeId, 'gstReportFilter']) ?? {}
    return Object.entries(saved).map(([name, value]) => ({ name, value, type: 'gstReportFilter', doctypeId, check: true }))
  }
