import type { Services } from 'app/services'
import type { AppMenuEntry, FieldDef, FolderRow, TxnDef, UserEnv } from 'core/lib/vyx-doctypes'
import { shallowReactive } from 'vue'
import type { BusinessDoctypes } from './business-doctypes'
import { filterConditions } from './filter-values'
import { type FolderRef, folderRef, inFolder, listName } from './folder-ref'
import { contactLookUps, createAsk, groupLookUps, type LookUps, productLookUps } from './look-ups'
import type { FolderTxn, Records } from './records'
import type { Row, RowsetControlParams, RowsetParams } from './vyx-rowset'

/** Works on folders of one kind: `vyxTrackingService.forFolder(folderRef('visits', 12))`. */
export interface FolderService {
  forFolder(ref: FolderRef): Folder
  /** Questions that definitions ask by name: `getQueryInterface('productCategory').getElementsByPath('Boots')`. */
  getQueryInterface(type?: string): ReturnType<LookUps>
}

/** One folder of one business. Whoever shows it, picks from it or saves into it works through this object. */
export interface Folder {
  readonly ref: FolderRef
  readonly kind: FolderKind
  /** The business that the folder belongs to. */
  readonly businessId: number
  readonly label: string
  /** The folder's settings, for folders that have any. */
  readonly settings: FolderRow | undefined
  /** The library for the folder's business, with its present settings. */
  readonly doctypes: BusinessDoctypes
  /** For what works on a folder without being a component. */
  readonly services: Services

  /** Asks a query of the folder: `ask<FieldDef[]>('fields', { selTxn: 'edit' })`. */
  ask<Answer>(query: string, inputs?: Record<string, unknown>): Answer | null
  filters(): FieldDef[]
  getAppMenu(): AppMenuEntry[]
  /** What the user may do with a record, or without one. */
  permittedTxns(row?: Row | null): TxnDef[]
  getTxnConfig(txnId: string): TxnDef | undefined
  /** Address of the page that a transaction opens. */
  screenOf(txnId: string): string | undefined

  rowsetParams(name?: string): RowsetParams
  /** Fetches the records that meet the filter values, into the folder's list or a list of another name. */
  rowset(filterValues?: Record<string, unknown>, name?: string, control?: RowsetControlParams): RowsetParams
  getRow(id: number | string): Promise<Row>
  /** Runs a transaction; its answer reaches all lists of the folder before this resolves. */
  applyTransaction(txn: FolderTxn): Promise<Row[]>
  /** The same on several records, each by itself: what one refuses is done with the others. */
  applyToEach(txn: FolderTxn & { id: unknown[] }): ReturnType<Records['applyToEach']>
  /** Opens a record with the transaction, or to view it. False when the user may do neither. */
  openRowDetails(row: Row, txnId: string, label?: string): Promise<boolean>

  /** Address of the page that shows its list. */
  readonly listPage: string | undefined

  /** A name for the rows of one open list: the folder's own list, or a copy that follows it while another has that name. */
  takeListName(tab?: string): string
  giveListName(name: string): void

  getReportConfigValues(reportingModel: string): Record<string, unknown>
  getDownloadUrl<Reply>(request: Record<string, unknown>): Promise<Reply>
  sendEmail<Reply>(request: Record<string, unknown>): Promise<Reply>
}

/** What tells one kind of folder from another. Routes and screens come from the core. */
interface FolderKind {
  listRoute: string
  /** Markup of a row where the folder has none of its own, by the address that data sources name. */
  rowTemplate?: string
  /** The field in which the search box looks. */
  searchField?: string
  /** What a message calls a record, in place of "document". */
  noun?: string
  /** Records without a date that one could choose, and whose `type` is not their folder. */
  isPlain?: true
  /** A phone keeps its lists for times without a connection. */
  isKept?: true
  /** Lists beside each other, told apart by the type of their records. */
  tabs?: ListTab[]
  /** The transaction with which a tap opens a record, in place of "edit". */
  openWith?(row: Row, env: UserEnv): string
  /** Shows a record, in place of the folder's form. */
  recordPage?: string | ((folder: Folder, row: Row) => string | undefined)
  /** With the folder that is asked. */
  lookUps?: [folderId: string, LookUps]
}

export interface ListTab {
  type: string
  label: string
  /** The transaction that makes a record of this type. */
  newTxn: string
}

/** Stored definitions name these services. */
const kinds = {
  vyxTrackingService: { listRoute: '/txn/list' },
  vyxGroupsService: {
    listRoute: '/txn/list',
    rowTemplate: 'partials/groups-row.html',
    searchField: 'name',
    isPlain: true,
    lookUps: ['groups', groupLookUps],
  },
  vyxDevicesService: { listRoute: '/devices/list', rowTemplate: 'partials/devices-row.html', searchField: 'name', isPlain: true },
  vyxAddressbookService: {
    listRoute: '/txn/list',
    rowTemplate: 'partials/addressbook-row.html',
    noun: 'contact',
    searchField: 'name',
    isPlain: true,
    isKept: true,
    tabs: [
      { type: 'accounts', label: 'Businesses', newTxn: 'createAccount' },
      { type: 'team', label: 'Team', newTxn: 'createTeamMember' },
    ],
    openWith: contactTxn,
    lookUps: ['addressbook', contactLookUps],
  },
  vyxProductsService: {
    listRoute: '/txn/list',
    rowTemplate: 'partials/products-row.html',
    noun: 'product',
    searchField: 'name',
    isPlain: true,
    lookUps: ['products', productLookUps],
  },
  vyxMediaService: {
    listRoute: '/txn/list',
    rowTemplate: 'partials/media-row.html',
    noun: 'Media file',
    searchField: 'name',
    recordPage: 'partials/media-details.html',
  },
  vyxNotificationsService: { listRoute: '/notifications/list', isPlain: true, recordPage: notificationPage },
} satisfies Record<string, FolderKind>

type FolderServiceName = keyof typeof kinds

export const isFolderService = (name: unknown): name is FolderServiceName => Object.hasOwn(kinds, String(name))

export const createTrackingService = (services: Services) => createFolderService(services, kinds.vyxTrackingService)
export const createGroupsService = (services: Services) => createFolderService(services, kinds.vyxGroupsService)
export const createDevicesService = (services: Services) => createFolderService(services, kinds.vyxDevicesService)
export const createAddressbookService = (services: Services) => createFolderService(services, kinds.vyxAddressbookService)
export const createProductsService = (services: Services) => createFolderService(services, kinds.vyxProductsService)
export const createMediaService = (services: Services) => createFolderService(services, kinds.vyxMediaService)
export const createNotificationsService = (services: Services) => createFolderService(services, kinds.vyxNotificationsService)

/** The folder, worked on by the service of its kind. */
export function folderService(services: Services, ref: FolderRef): Folder {
  const owner = ref.businessId ?? services.vyxShell.getEnv().businessId
  const template = services.vyxDoctypeService.forBusiness(owner).getDocTemplateId(ref.doctypeId)
  const name = `vyx${template.charAt(0).toUpperCase()}${template.slice(1)}Service`
  return (isFolderService(name) ? services[name] : services.vyxTrackingService).forFolder(ref)
}

function createFolderService(services: Services, kind: FolderKind): FolderService {
  const folders = new Map<string, Folder>()
  const [asked, lookUps] = kind.lookUps ?? []
  const ask = createAsk(services, asked ?? '')
  return {
    getQueryInterface: (type) => lookUps?.(ask, type) ?? {},
    forFolder(given) {
      const isOwn = given.businessId === services.vyxShell.getEnv().businessId
      const ref = isOwn ? folderRef(given.doctypeId) : given
      const folder = folders.get(listName(ref)) ?? createFolder(services, kind, ref)
      folders.set(listName(ref), folder)
      return folder
    },
  }
}

function createFolder(services: Services, kind: FolderKind, ref: FolderRef): Folder {
  const { dialogs, http, navigator, records, vyxDoctypeService, vyxRowset, vyxShell } = services
  const { doctypeId } = ref
  const businessId = ref.businessId ?? vyxShell.getEnv().businessId!
  const reports = new Map<string, Record<string, unknown>>()
  const takenNames = new Set<string>()

  const folder: Folder = {
    ref,
    kind,
    businessId,
    get label() {
      return folder.settings?.label ?? String(vyxShell.getFolderById(doctypeId, ref.businessId)?.label ?? '')
    },
    get settings() {
      return folder.doctypes.getBsettings<FolderRow>('folders', 'folder')[doctypeId]
    },
    get doctypes() {
      return vyxDoctypeService.forBusiness(businessId)
    },
    services,

    ask: (query, inputs) => folder.doctypes.ask(doctypeId, query, inputs),
    filters: () => folder.ask<FieldDef[]>('filterFields', { selTxn: 'filter' }) ?? [],
    getAppMenu: () => folder.ask<AppMenuEntry[]>('appMenu') ?? [],
    permittedTxns: (row) => folder.ask<TxnDef[]>('permittedTxns', row ? { row } : {}) ?? [],
    getTxnConfig: (txnId) => folder.ask<TxnDef[]>('txns')?.find(({ id }) => id === txnId),
    screenOf(txnId) {
      const screen = folder.ask<string>('txnClientHandler', { id: txnId })
      return screen ? `partials/${screen}` : undefined
    },

    rowsetParams: (name = listName(ref)) => ({
      name,
      url: kind.listRoute,
      doctypeId,
      uniqueKey: 'id',
      insertPos: 'start',
      // The lists that people open. Pickers ask the server.
      ...(kind.isKept && takenNames.has(name) && { cache: true }),
    }),
    rowset(filterValues = {}, name, control) {
      const fields = folder.ask<FieldDef[]>('filterEditorFields', { selTxn: 'filter' }) ?? folder.filters()
      return vyxRowset.create(folder.rowsetParams(name), { ...filterConditions(fields, filterValues), ...inFolder(ref) }, control)
    },
    getRow: (id) => records.fetchRecord(ref, id, kind.listRoute, kind.noun),
    applyTransaction: (txn) => records.applyTransaction({ folder: ref, ...txn, hasTabs: kind.tabs !== undefined }),
    applyToEach: (txn) => records.applyToEach({ folder: ref, ...txn, hasTabs: kind.tabs !== undefined }),
    async openRowDetails(row, txnId, label = folder.label) {
      const permitted = folder.permittedTxns(row).map(({ id }) => id)
      const wanted = txnId === 'view' ? txnId : (kind.openWith?.(row, vyxShell.getEnv()) ?? txnId)
      const used = [wanted, 'view'].find((id) => permitted.includes(id))
      const screen = used && recordPage(used, row)
      if (!screen) {
        dialogs.showNotice('You may not open this record.')
        return false
      }
      await navigator.push(screen, { label: `Edit ${label}`, row, txnId: used, ...inFolder(ref) })
      return true
    },

    get listPage() {
      return vyxShell.getListPage(doctypeId, ref.businessId)
    },
    takeListName(tab) {
      let name = listName(ref, tab)
      for (let copy = 2; takenNames.has(name); copy++) name = `${listName(ref, tab)}__${copy}`
      takenNames.add(name)
      return name
    },
    giveListName: (name) => void takenNames.delete(name),

    getReportConfigValues(reportingModel) {
      const config = reports.get(reportingModel) ?? shallowReactive(newReport(reportingModel, ref))
      reports.set(reportingModel, config)
      return config
    },
    getDownloadUrl: (request) => http.post('/tracking/getDownloadUrl', request),
    sendEmail: (request) => http.post('/tracking/sendEmail', request),
  }
  return folder

  function recordPage(txnId: string, row: Row): string | undefined {
    if (typeof kind.recordPage === 'function') return kind.recordPage(folder, row)
    // Not every transaction of a kind names the page of its records.
    return kind.recordPage ?? folder.screenOf(txnId) ?? folder.screenOf('view')
  }
}

/** Each sort of message has a page of its own. */
function notificationPage(folder: Folder, row: Row): string | undefined {
  const pages = folder.ask<Record<string, { partial: string }>>('notificationConfig', { row }) ?? {}
  const { templateId } = row as { templateId?: string }
  return templateId && Object.hasOwn(pages, templateId) ? `partials/${pages[templateId]!.partial}` : undefined
}

/** Everybody edits himself, and administrators the rest, each type of contact in a form of its own. */
function contactTxn({ id, type, businessId, ownerBusinessId }: Row, { addressbookId }: UserEnv): string {
  if (type === 'team') return id === addressbookId ? 'editMyProfile' : 'editTeamMember'
  return businessId && businessId === ownerBusinessId ? 'editBusinessProfile' : 'editAccount'
}

function newReport(reportingModel: string, ref: FolderRef): Record<string, unknown> {
  if (reportingModel !== 'statistical') return { reportingModel }
  return {
    reportingModel,
    map: { _start: null, _end: null },
    report: { y: 'rate', form: 'graph', type: 'column', stacked: true, numerics: null, enum1: null, enum2: null, aggBy: null },
    chart: { range: '1D', legends: [] },
    control: { url: '/reports/gps', ...inFolder(ref) },
  }
}
