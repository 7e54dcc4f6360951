import { CapacitorHttp } from '@capacitor/core'
import type { Answer } from './http'

const patience = 30_000

/** A request that the phone's shell makes in place of the page. Rejects when no answer comes. */
export async function askShell(url: string, { method, headers, body }: RequestInit): Promise<Answer> {
  const {
    status,
    headers: received,
    data,
  } = await CapacitorHttp.request({
    url,
    method,
    headers: headers as Record<string, string>,
    data: body,
    connectTimeout: patience,
    readTimeout: patience,
  })
  const text = typeof data === 'string' ? data : JSON.stringify(data)
  return { reply: { ok: status >= 200 && status < 300, status, headers: new Headers(received) }, text }
}
