import { RequestError, readTimeout } from 'app/data/http'
import type { Services } from 'app/services'
import type { PageRange } from './pages'
import type { ListReply, RowsetArgs } from './types'

/** Lists that no route serves. Stored definitions name them, so only those of this table can be reached. */
export const listFunctions: Record<string, (services: Services, args: Record<string, unknown>) => Promise<ListReply>> = {}

/** One request for pages of a list. */
export interface PageRequest extends PageRange {
  queryId: number
  canceller: AbortController
}

let lastQueryId = 0

/** Two requests must not share an id, or giving up one would stop the other as well. */
export function pageRequest(range: PageRange): PageRequest {
  lastQueryId = Math.max(Date.now(), lastQueryId + 1)
  return { ...range, queryId: lastQueryId, canceller: new AbortController() }
}

export async function fetchPages(
  services: Services,
  { settings, filters, params }: RowsetArgs,
  request: PageRequest,
  rowCount: number | null,
) {
  const { start, end, queryId, canceller } = request
  const controlParams = { ...params, offset: start, limit: end - start, clientQueryId: queryId, rowCount }
  const reply = settings.url
    ? await services.http.post<ListReply>(
        settings.url,
        { cache: false, filters, controlParams },
        { signal: canceller.signal, timeout: readTimeout, shared: true },
      )
    : await callListFunction(services, settings)
  if (!Array.isArray(reply?.result)) throw new RequestError('The server did not answer with a list.')
  return reply
}

/** Stops the request here and its query on the server. */
export function abandon({ http }: Services, { queryId, canceller }: PageRequest) {
  canceller.abort()
  http.post('/control/dbq', { command: 'cancel', params: { clientQueryId: queryId } }).catch(() => {})
}

function callListFunction(services: Services, { name, service, fn, fnArgs = {} }: RowsetArgs['settings']) {
  const list = Object.hasOwn(listFunctions, `${service}.${fn}`) && listFunctions[`${service}.${fn}`]
  if (!list) throw new Error(`Nothing serves the list "${name}".`)
  return list(services, fnArgs)
}
