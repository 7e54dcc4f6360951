/** In-app notifications: invitations, news about shared folders, plain messages. */
import type { ClientConfig, DoctypeModule, ServerConfig, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { answering } from '../../components/answering'
import { type SystemTxn, systemQueries, type TxnCall } from '../system-doctype'
import { msgTemplate } from './message-texts'

interface NotificationRow {
  /** The addressee's login and its country. */
  mobile?: string
  mobileCountryId?: number
}

type Call = TxnCall<NotificationRow>

const clientConfig: ClientConfig = {
  partials: { list: 'notifications-list.html', edit: 'notifications-standard-message.html' },
  urls: { txn: '/notifications/applyTransaction', list: '/notifications/list' },
}

const serverConfig: ServerConfig = {
  schema: 'applications',
  table: 'notifications',
  view: 'vyxview_notifications',
  queue: 'vyxview_notifications_queue',
  api: { sendNotifications: 'notificationsFolder.sendNotifications' },
  sqlApi: { list: 'vyxview_notifications_list' },
}

/** The screen that shows a notification, by its `templateId`. */
const notificationConfig = {
  teamInviteAccept: { partial: 'notifications-team-invite-accept.html' },
  folderPubSub: { partial: 'notifications-folder-publish-subscribe.html' },
  standardMessage: { partial: 'notifications-standard-message.html' },
}

const always = () => true
const hasLogin = ({ env }: Call) => Boolean(env.loginName) && Boolean(env.loginCountryId)
const isAddressee = (call: Call) =>
  hasLogin(call) && call.row?.mobile === call.env.loginName && call.row?.mobileCountryId === call.env.loginCountryId

const txns: SystemTxn<NotificationRow>[] = [
  { id: 'create', label: 'Create', txnServerHandler: 'vyx_notifications_txn_create', check: always },
  { id: 'list', label: 'List', check: hasLogin },
  { id: 'edit', label: 'Edit', txnServerHandler: 'vyx_notifications_txn_edit', check: isAddressee },
  { id: 'view', label: 'View', check: isAddressee },
  { id: 'delete', label: 'Delete', txnServerHandler: 'vyx_notifications_txn_delete', check: isAddressee },
  { id: 'expire', label: 'Expire', txnServerHandler: 'vyx_notifications_txn_expire', check: always },
]

export function createNotificationsDoctype(vyxDoctypes: VyxDoctypes): DoctypeModule {
  return {
    queries: {
      ...systemQueries(vyxDoctypes, { txns, clientConfig, serverConfig }),
      notificationConfig: answering(notificationConfig),
      msgTemplate,
    },
  }
}
