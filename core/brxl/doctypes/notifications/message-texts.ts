/** What a notification says, by its type and the way it travels. */
import type { QueryFn } from 'core/lib/vyx-doctypes'

type Transport = 'bx' | 'push' | 'sms'

interface Notice {
  business: string
  folder: string
  message: string
}

const transports = ['bx', 'push', 'sms']

const messageTexts: Record<string, (notice: Notice, transport: Transport) => string> = {
  inviteTeamMember: ({ business }) => `You have been invited to join ${business}`,
  publishFolder: ({ business, folder }) => `${business} has shared "${folder}" folder with your business.`,
  unPublishFolder: ({ business, folder }, transport) =>
    `${business} has unpublished${transport === 'sms' ? '     ' : ' '}"${folder}" folder from your business.`,
  subscribeFolder: ({ business, folder }) => `${business} has subscribed "${folder}" folder from your business.`,
  unSubscribeFolder: ({ business, folder }) => `${business} has unsubscribed "${folder}" folder from your business.`,
  standardMessage: ({ message }) => message,
}

/** Asked without a transport, or for an unknown type, the answer is the message of the record itself. */
export const msgTemplate: QueryFn<string | undefined> =
  () =>
  ({ type, transport, row }) => {
    const channel = transport || 'bx'
    if (!transports.includes(String(channel))) return undefined
    const isKnown = Boolean(transport) && Object.hasOwn(messageTexts, String(type))
    return messageTexts[isKnown ? String(type) : 'standardMessage'](noticeOf(row), channel as Transport)
  }

function noticeOf(row?: Record<string, unknown> | null): Notice {
  const { businessName, folderValue, message } = (row?.attributes ?? {}) as {
    businessName?: string
    folderValue?: { label?: string }
    message?: string
  }
  return { business: businessName || '', folder: folderValue?.label || '', message: message || '' }
}
