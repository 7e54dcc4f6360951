import type { Services } from 'app/services'
import { displayFilters, escapeHtml, type Filter, ShownHtml, vyxTemplate } from 'core/utils/vyx-template'
import { summaryText } from 'core/utils/vyx-template/display-text'

/** The filters that pages and stored layouts apply to a value, with those that need more than the core has. */
export function createFilters({ config, vyxShell }: Pick<Services, 'config' | 'vyxShell'>): Record<string, Filter> {
  return {
    ...displayFilters(vyxShell.getEnv().timezone),
    vyxAddressLine: (row) => new ShownHtml(addressLines(row).map(escapeHtml).join('<br>')),
    vyxMobileNumber: (number, dialCode, prefix) => `${prefix ?? (dialCode ? `+${dialCode}` : '')}${number ?? ''}`,
    // "A" and "U" are days on and off duty.
    vyxAllocationStatus: (value) =>
      (value ?? false) === false || value === 'U' ? '&nbsp;' : value === true || value === 'A' ? '&#x2714;' : value,
    vyxCompile: (message) => fillMessage(message, config.webServerBaseUrl),
    vyxPrettyPrint: summaryText,
  }
}

/** The house, and below it the place with its country in capitals. */
function addressLines(row: Record<string, unknown> | undefined): string[] {
  const { address1, address2, city, state, country } = row ?? {}
  const lines = [
    [address1, address2],
    [city, state, country && String(country).toUpperCase()],
  ]
  return lines.map((parts) => parts.flatMap((part) => (part ? String(part).trim() : [])).join(', ')).filter(Boolean)
}

/** Fills the `msgTemplate` of a message with the message's other values. A plain text is a template itself. */
function fillMessage(message: unknown, webServerBaseUrl: string): string | undefined {
  if (message === undefined || message === null) return undefined
  const { msgTemplate, ...values } = typeof message === 'string' ? readMessage(message) : (message as Message)
  return msgTemplate === undefined ? undefined : vyxTemplate.processTemplate(msgTemplate, { ...values, webServerBaseUrl })
}

type Message = { msgTemplate?: string; [key: string]: unknown }

function readMessage(text: string): Message {
  try {
    const message: unknown = JSON.parse(text)
    if (typeof message === 'object' && message !== null) return message as Message
  } catch {
    // A text that is no record is the template.
  }
  return { msgTemplate: text }
}
