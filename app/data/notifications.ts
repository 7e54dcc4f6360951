import type { Services } from 'app/services'
import { displayFilters } from 'core/utils/vyx-template'
import type { Row, RowsetParams } from './vyx-rowset'

/** A message of the system to one person. */
export interface Notification extends Row {
  id: number
  creationDate: string
  type?: string
  templateId?: string
  attributes: {
    message?: string
    read?: boolean
    allowUserAction?: boolean
    /** Of an invitation: who invites, and the team row that stands for the invited person there. */
    businessId?: number
    addressbookId?: number
  }
}

export const notificationList: RowsetParams = {
  name: 'notificationsList',
  url: '/notifications/list',
  doctypeId: 'notifications',
  uniqueKey: 'id',
  insertPos: 'start',
}

/** Invitations to join a business that wait for an answer. */
export const openInvitations = {
  doctypeId: 'notifications',
  templateId: 'teamInviteAccept',
  type: 'inviteTeamMember',
  attributes: { allowUserAction: true },
}

/** Such as "05-03-2018 @ 2:07PM". */
export const notificationDate = ({ vyxShell }: Services, { creationDate }: Notification) =>
  displayFilters(vyxShell.getEnv().timezone).date!(creationDate, 'dd-MM-yyyy @ h:mma') as string

/** Notes on a notification that it was read, or that it has been answered. */
export async function markNotification({ http, vyxRowset }: Services, { id }: Notification, attributes: Notification['attributes']) {
  const body = { txnId: 'edit', id, userInput: { attributes }, doctypeId: 'notifications' }
  const rows = await http.post<Row | Row[]>('/notifications/applyTransaction', body)
  await vyxRowset.updateRowset(notificationList.name, 'update', rows)
}
