/**
 * Lists that lie on a phone, so that it starts, and finds people, without a connection. All rows of a list are kept; what is shown
 * is filtered from them. Nobody waits for the server: what lies here is fetched afresh from time to time.
 */
import { RequestError } from 'app/data/http'
import type { KeptLists, ListReply, Row, RowsetArgs } from 'app/data/vyx-rowset'
import { fetchPages, pageRequest } from 'app/data/vyx-rowset/fetching'
import { copyContent } from 'app/data/vyx-rowset/row-content'
import { keysIn } from 'app/data/vyx-rowset/row-keys'
import { perApp } from 'app/per-app'
import type { Services } from 'app/services'
import { isEqual } from 'core/utils/vyx-utility/objects'
import { contactList, createListFiles, getRowsetCacheFileName } from './list-files'
import { filterCachedRowset } from './local-filter'

interface RowsetCache extends KeptLists {
  update(): Promise<void>
  clear(): Promise<void>
}

export const useRowsetCache = perApp(createRowsetCache)

/** Fetches afresh what lies on the phone. Open lists follow. */
export const updateRowsetCache = (services: Services) => useRowsetCache(services).update()

/** For who signs out, or wants to start from nothing. The app has to start anew afterwards. */
export const deleteRowsetCache = (services: Services) => useRowsetCache(services).clear()

/** Longer lists are asked for, as in a browser. */
const mostRows = 5000
const pageSize = 1000
const mostPasses = 3

/** These say which list it is, all others which of its rows are shown. */
const scope = ['doctypeId', 'targetBusinessId', 'type']

const personFile = getRowsetCacheFileName('employees', 'shellsList')
const businessFile = getRowsetCacheFileName('businesses', 'businessEnv')

function createRowsetCache(services: Services): RowsetCache {
  const { events, session, vyxRowset, vyxShell } = services
  const files = createListFiles(services)
  /** By the names of the lists that were opened. */
  const fileNames = new Map<string, string>()
  /** Files whose rows were asked for. Those of lists that are too long stay away. */
  const isAsked = new Set<string>()

  return {
    async rows(args) {
      const { settings, filters } = args
      const file = fileOf(args)
      fileNames.set(settings.name, file)
      const list = await files.read(file)
      // What holds for all rows of the file would decide in the place of what was asked for.
      const asked = { ...filters, type: undefined }
      return list && filterCachedRowset(services, asked, list.data.result, settings.doctypeId).map(copyContent)
    },
    arrived,
    change(names, action, data) {
      for (const name of names.split(',')) {
        const file = fileNames.get(name) ?? (contactList.test(name) && getRowsetCacheFileName('addressbook', name))
        if (file) files.change(file, (rows) => changedRows(rows, action, data))
      }
    },
    async update() {
      if (!session.isLoggedIn()) return
      await renew(personFile)
      await renewBusinesses()
      for (const file of await files.names()) if (file !== personFile && file !== businessFile) await renew(file)
    },
    clear: files.clear,
  }

  /** The first answer often has all rows. Otherwise they are fetched while somebody looks at it. */
  function arrived({ settings, filters, params }: RowsetArgs, { result, rowCount }: ListReply) {
    const all = Object.fromEntries(Object.entries(filters).filter(([name]) => scope.includes(name)))
    const args = { settings, filters: all, params: { ...params, pageSize } }
    const isNarrowed = !isEqual(all, filters)
    const count = Number(rowCount)
    if (!isNarrowed && result.length === count) files.keep(fileOf(args), { args, data: { result: copyContent(result as Row[]) } })
    else if (isNarrowed || count <= mostRows) fetchFirst(args)
    else isAsked.add(fileOf(args))
    for (const other of besides(args)) fetchFirst(other)
  }

  async function fetchFirst(args: RowsetArgs) {
    const file = fileOf(args)
    if (isAsked.has(file) || (await files.read(file))) return
    isAsked.add(file)
    try {
      const result = await fetchAll(args)
      if (result) files.keep(file, { args, data: { result } })
    } catch {
      isAsked.delete(file)
    }
  }

  /** What is the same stays, with all that was made from it. */
  async function renew(file: string): Promise<void> {
    const before = await files.read(file)
    if (!before) return
    const result = await fetchAll(before.args).catch(unlessRefused)
    const list = await files.read(file)
    // Somebody has saved something meanwhile.
    if (list !== before) return renew(file)
    if (!result) return files.remove(file)
    const isSame = isEqual(result, before.data.result)
    if (!isSame) files.keep(file, { ...before, data: { result } })
    for (const [name] of [...fileNames].filter(([, each]) => each === file)) {
      if (isSame) events.broadcast('vyxRowsetRefreshed', { name, startIndex: 0, endIndex: result.length })
      else await vyxRowset.refreshKept(name)
    }
  }

  /** The settings are large. The person's environment tells whether there are newer ones, also of those who share folders. */
  async function renewBusinesses() {
    const { businessId, settingsVersion } = vyxShell.getEnv()
    const isOld = (id: number) => vyxShell.getBusinessEnvData(id)?.settingsVersion !== settingsVersion
    if (!businessId) return
    if (isOld(businessId)) await vyxShell.refreshSettings()
    const others = vyxShell.getSharedFoldersContainers().map(({ targetBusinessId }) => targetBusinessId!)
    const loads = await Promise.allSettled(others.filter(isOld).map(vyxShell.refreshSettings))
    const unanswered = loads.find((load) => load.status === 'rejected' && load.reason instanceof RequestError)
    if (unanswered) throw (unanswered as PromiseRejectedResult).reason
  }

  /** Nothing when there are more rows than a phone keeps, or when the person may no longer see them. */
  async function fetchAll(args: RowsetArgs, passes = mostPasses): Promise<Row[] | undefined> {
    const rows: Row[] = []
    let count: number | null = null
    for (let start = 0; start < (count ?? 1); start += pageSize) {
      const reply: ListReply = await fetchPages(services, args, pageRequest({ start, end: start + pageSize }), null)
      const counted = Number(reply.rowCount ?? reply.result.length)
      if (counted > mostRows) return undefined
      if (count !== null && count !== counted && passes > 1) return fetchAll(args, passes - 1)
      count = counted
      rows.push(...(reply.result as Row[]))
    }
    return rows
  }
}

const fileOf = ({ settings }: RowsetArgs) => getRowsetCacheFileName(settings.doctypeId, settings.name)

/** Who has opened one tab of the contacts finds the other one without a connection too. */
function besides({ settings, filters, params }: RowsetArgs): RowsetArgs[] {
  const type = { accounts: 'team', team: 'accounts' }[String(filters.type)]
  if (!type || !contactList.test(settings.name)) return []
  const name = settings.name.replace(`_${filters.type}`, `_${type}`)
  return [{ settings: { ...settings, name }, filters: { ...filters, type }, params }]
}

/** What somebody may no longer see leaves his phone. */
function unlessRefused(failure: RequestError): undefined {
  if (![403, 404].includes(failure.status!)) throw failure
}

/** New rows come first. */
function changedRows(rows: Row[], action: string, data: unknown): Row[] {
  const keyOf = (row: Row) => String(row.id)
  if (action === 'delete') {
    const gone = new Set(keysIn(data, keyOf))
    return rows.filter((row) => !gone.has(keyOf(row)))
  }
  const given = new Map(([data].flat().filter(Boolean) as Row[]).map((row) => [keyOf(row), copyContent(row)]))
  const known = rows.map((row) => given.get(keyOf(row)) ?? row)
  for (const row of rows) given.delete(keyOf(row))
  return [...[...given.values()].reverse(), ...known]
}
