import { type FolderRef, folderRef, inFolder } from 'app/data/folder-ref'
import { folderService, isFolderService } from 'app/data/folder-service'
import { objectHash } from 'app/data/object-hash'
import type { RowsetControlParams, RowsetParams } from 'app/data/vyx-rowset'
import type { Services } from 'app/services'
import type { FieldDef, FieldSource } from 'core/lib/vyx-doctypes'
import { givenOptions, type Option } from 'core/utils/vyx-template/options'
import { clone, isObject } from 'core/utils/vyx-utility/objects'
import { computed, shallowReactive } from 'vue'
import { typeOf } from './field-list'
import type { RecordForm } from './record-form'

/** Where selects, pickers and grids take their rows. Controls with the same source share one list and one request. */
export interface OptionSources {
  /** The rows of a field at once, and again when they arrive or change. The list is shared: read only. */
  listFor(field: FieldDef, form?: SourceForm): OptionList
  /** The same for callers that wait. Rejects with the failure. */
  translateDataValues(field: FieldDef, form?: SourceForm): Promise<Option[]>
}

export interface OptionList {
  readonly options: readonly Option[]
  readonly isLoading: boolean
  readonly failure?: string
  /** Rows that the source has beyond those that were fetched. */
  readonly more: number
  /** Asks again after a failure, where that may help. */
  retry?(): Promise<unknown>
  /** Keeps the list until the function that this gives is called. */
  use(): () => void
}

/** The record that fills the braces of a filter, and the folder whose business is asked. */
export type SourceForm = Pick<RecordForm, 'record' | 'folder'>

const choiceTypes = ['select', 'docpicker', 'grid']
/** What a source may call of a folder service. */
const serviceQueries = ['getQueryInterface']
/** An address book is chosen from without a search. */
const manyPeople = { pageSize: 2000 }

type Filters = Record<string, unknown>

/** Records of a folder are asked for again when a form needs them after this time. What other routes answer stays. */
const freshTime = 30_000
/** A list that no form uses is dropped after this time. */
const keepTime = 5 * 60_000

interface Request {
  params: RowsetParams
  filters: Filters
  control?: RowsetControlParams
}

interface KeptList extends OptionList {
  retry(): Promise<unknown>
  /** Under which the store holds its rows. */
  name: string
  askedAt: number
  users: number
  usedAt: number
}

/** Options that stand in the definition. */
const fixedList = (options: readonly Option[], failure?: string): OptionList => ({
  options,
  failure,
  isLoading: false,
  more: 0,
  use: () => () => {},
})

export function createOptionSources(services: Services): OptionSources {
  const lists = new Map<string, KeptList>()

  return {
    listFor(field, form) {
      if (!isFetched(field)) return fixedList(givenOptions(field))
      try {
        if (isServiceQuery(field.source!)) return answeredList(field)
        const unshared = unsharedFolder(services, field, folderOf(field, form))
        return unshared ? fixedList([], unshared) : fetchedList(requestFor(field, form))
      } catch (failure) {
        return fixedList([], (failure as Error).message)
      }
    },
    async translateDataValues(field, form) {
      if (!isFetched(field)) return givenOptions(field)
      if (isServiceQuery(field.source!)) return askService(field.source!)
      const { params, filters, control } = requestFor(field, form)
      await services.vyxRowset.load(params, filters, control)
      return rowsOf(params.name)
    },
  }

  function fetchedList(request: Request): OptionList {
    dropUnused()
    const { params, filters, control } = request
    const key = objectHash(request)
    const known = lists.get(key)
    if (known && services.vyxRowset.getRowset(params.name)) {
      if (params.doctypeId && !known.isLoading && Date.now() - known.askedAt > freshTime) known.retry()
      return known
    }
    const state = shallowReactive<{ isLoading: boolean; failure?: string }>({ isLoading: false })
    // While the list is asked for again, the former rows stay.
    let arrived: readonly Option[] = []
    const options = computed(() => (state.isLoading ? arrived : (arrived = rowsOf(params.name))))
    const list: KeptList = {
      name: params.name,
      askedAt: 0,
      users: 0,
      usedAt: Date.now(),
      get options() {
        return options.value
      },
      get isLoading() {
        return state.isLoading
      },
      get failure() {
        return state.failure
      },
      get more() {
        return Math.max(0, (services.vyxRowset.getRowCount(params.name) ?? 0) - options.value.length)
      },
      async retry() {
        list.askedAt = Date.now()
        Object.assign(state, { isLoading: true, failure: undefined })
        await services.vyxRowset.load(params, filters, control).catch((failure: Error) => (state.failure = failure.message))
        state.isLoading = false
      },
      use() {
        list.users++
        return () => {
          list.users--
          list.usedAt = Date.now()
        }
      },
    }
    lists.set(key, list)
    list.retry()
    return list
  }

  function dropUnused() {
    for (const [key, { name, users, usedAt }] of lists) {
      if (users > 0 || Date.now() - usedAt < keepTime) continue
      lists.delete(key)
      if (![...lists.values()].some((other) => other.name === name)) services.vyxRowset.clearRowsets(name)
    }
  }

  function answeredList(field: FieldDef): OptionList {
    const state = shallowReactive({
      options: [] as readonly Option[],
      isLoading: true,
      failure: undefined as string | undefined,
      more: 0,
      retry,
      use: () => () => {},
    })
    retry()
    return state

    async function retry() {
      Object.assign(state, { isLoading: true, failure: undefined })
      const answer = await askService(field.source!).catch((failure: Error) => void (state.failure = failure.message))
      Object.assign(state, { isLoading: false, options: answer ?? [] })
    }
  }

  function rowsOf(name: string): Option[] {
    return (services.vyxRowset.arr(name) ?? []).filter((row) => row !== null)
  }

  async function askService({ service, handler, type, by, args = [] }: FieldSource): Promise<Option[]> {
    const offered = services[service as keyof Services] as unknown as Record<string, (type?: string) => Record<string, unknown>>
    const answer = offered[handler!]!(type)[by!]
    return (typeof answer === 'function' ? await answer.apply(offered, args) : answer) ?? []
  }

  function requestFor(field: FieldDef, form?: SourceForm): Request {
    const { source } = field
    const ref = folderOf(field, form)
    const filters = filtersOf(field, ref, form)
    if (isFolderService(source!.service) && ref) {
      const own = folderService(services, ref).rowsetParams()
      const name = source!.rowsetName ?? `${own.name}__${objectHash(filters)}`
      const control = ref.doctypeId === 'addressbook' ? manyPeople : (source!.controlParams as RowsetControlParams | undefined)
      return { params: { ...own, name }, filters, control }
    }
    if (!source!.url) throw new Error('Cannot decide the source data target for select')
    const { url } = source!
    const uniqueKey = field.valueField && !field.valueField.includes('.') ? field.valueField : 'id'
    return { params: { name: objectHash({ url, filters, uniqueKey }), url, uniqueKey, insertPos: 'start' }, filters }
  }

  function filtersOf({ source }: FieldDef, ref: FolderRef | undefined, form?: SourceForm): Filters {
    const filters = filterRecord(source!.filters)
    if (typeof filters.brixel === 'string') filters.brixel = fillFilter(filters.brixel, form)
    if (isObject(filters.status) && !Array.isArray(filters.status)) {
      filters.status = Object.entries(filters.status).flatMap(([status, isWanted]) => (isWanted ? status : []))
    }
    return { ...filters, ...(ref && inFolder(ref)) }
  }
}

/** The folder that a field lists or picks from: that of another business when the field or its form names one. */
export function folderOf({ doctype, doctypeId, absolute, targetBusinessId, source }: FieldDef, form?: SourceForm): FolderRef | undefined {
  const named =
    (doctype as string | undefined) || doctypeId || source?.doctypeId || (filterRecord(source?.filters).doctypeId as string | undefined)
  if (!named) return undefined
  const { businessId } = folderRef(named)
  return folderRef(named, businessId ?? (absolute ? targetBusinessId : form?.folder?.ref.businessId))
}

/** Another firm may share a folder and not the one from which a field of it picks. Says so, or nothing. */
export function unsharedFolder({ vyxDoctypeService, vyxShell }: Services, field: FieldDef, ref?: FolderRef): string | undefined {
  const { businessId } = vyxShell.getEnv()
  if (!ref?.businessId || ref.businessId === businessId || ref.doctypeId === 'addressbook') return undefined
  const { getBsettings } = vyxDoctypeService.forBusiness(ref.businessId)
  if (getBsettings<object>('folders', 'folder')[ref.doctypeId]) return undefined
  const { name } = getBsettings<{ name?: string }>('resources', 'profile').profile ?? {}
  return `${name ?? 'The owner'} does not share the folder for "${field.label || ref.doctypeId}" with you.`
}

/** A filter as a record of its own; a text is a condition. */
export function filterRecord(filters: FieldSource['filters']): Filters {
  return typeof filters === 'string' ? (filters.trim() ? { brixel: filters } : {}) : clone(filters ?? {})
}

/** Values of the record take the place of what stands in braces. The definition keeps its text. */
export function fillFilter(filter: string, form?: SourceForm): string {
  if (!form?.folder || !filter.includes('{')) return filter
  const { doctypes, ref } = form.folder
  return doctypes.fillFilter({ row: form.record, doctypeId: ref.doctypeId })(filter)
}

/** The nodes at the end of a path of texts through a tree. Nothing where the path ends at a leaf. */
export function getCurrentCats<Tree>(tree: Tree, path: readonly string[], childKey: string, textKey: string): Tree | undefined {
  if (!Array.isArray(tree)) return tree
  let level: Option[] | undefined = tree
  for (const text of path) {
    const node: Option | undefined = level?.find((each) => each[textKey] === text)
    if (node) level = node[childKey] as Option[] | undefined
    if (!level) return undefined
  }
  return level as Tree
}

function isFetched(field: FieldDef): boolean {
  const { source } = field
  return choiceTypes.includes(typeOf(field)) && Boolean(source?.doctypeId || source?.url || source?.service)
}

function isServiceQuery({ service, handler, type, by }: FieldSource): boolean {
  return isFolderService(service) && serviceQueries.includes(handler ?? '') && Boolean(type && by)
}
