import { isUnanswered, RequestError, readTimeout } from 'app/data/http'
import { newReqId } from 'app/data/request-number'
import type { ListReply, Row, RowsetParams } from 'app/data/vyx-rowset'
import type { Services } from 'app/services'
import type { BusinessSettings, FolderRow, PartnerEnv, UserEnv } from 'core/lib/vyx-doctypes'
import { frozen } from 'core/utils/vyx-utility/frozen'
import { shallowRef } from 'vue'
import { createFolderEntries, type FolderEntries } from './navigator/folder-entries'

/** The signed-in user's environment, settings and businesses. Valid once `loadEnvironment` is through. */
export interface VyxShell extends FolderEntries {
  /** Asks for the user, his business and the folder definitions. Until then there are no folders. */
  loadEnvironment(): Promise<void>
  getEnv(): UserEnv
  getUsettings(): Record<string, unknown> | undefined
  getAllFolders(): FolderLists
  getFolders(): FolderName[]
  getAvailableFolders(): FolderName[]
  getAvailableFoldersForSettings(): FolderName[]
  /** The user's own business, or one that was loaded. */
  getBusinessEnvData(businessId?: number): BusinessEnvRow | undefined
  /** The user's partner record in a business that shares folders. */
  getPartnerEnv(businessId: number): PartnerEnv | undefined
  /** Settings of the user's own business. */
  getBsettings(): BusinessSettings
  getProfileData(businessId?: number): { name?: string; [key: string]: unknown }
  /** Settings and partner record of a business that shares folders. Asks the server when they are not here. */
  loadBusiness(businessId: number): Promise<void>
  updateBsettings(businessId: number, bsettings: BusinessSettings): void
  /** Takes over the row that a settings transaction answered. */
  updateBusinessEnvData(row: BusinessEnvRow): Promise<void>
  /** Fetches settings anew: those of the user's business for who is about to change them, or of one that shares folders. */
  refreshSettings(businessId?: number): Promise<void>
  /** Fetches anew who the user is and what he may do. */
  refreshPerson(): Promise<void>
  applyAppSettings(edits: unknown, txnId?: string): Promise<BusinessEnvRow>
  deleteAppSettings(edits: unknown, txnId?: string): Promise<BusinessEnvRow>
  /** Whether the answer to what was last written here was lost. An entry that stands there may then be the user's own. */
  mayBeWritten(path: string): boolean
  /** Settings of one folder of the user's business. */
  setupFolderSettings(doctypeId: string): Promise<FolderRow>
  getShellRowsetParams(): { name: string; key: string }
  checkBrixholm(): boolean
}

interface BusinessEnvRow {
  id: number
  /** Frozen: a change of the settings brings a new tree. */
  bsettings: BusinessSettings
  /** That of the user's environment when they were read. It changes with them, also with what others share. */
  settingsVersion?: number
  /** By which a business that shares folders knows the user. */
  partnerEnv?: PartnerEnv
  [key: string]: unknown
}

interface FolderName {
  id: string
  label: string
}

interface FolderLists {
  enum?: FolderName[]
  available?: FolderName[]
  availableForSettings?: FolderName[]
}

interface ShellRow {
  env: UserEnv
  usettings?: Record<string, unknown>
  folders?: FolderLists
}

const shellParams: RowsetParams = {
  name: 'shellsList',
  url: '/shells/list',
  doctypeId: 'employees',
  uniqueKey: 'id',
  insertPos: 'start',
  cache: true,
}
const businessParams: RowsetParams = {
  name: 'businessEnv',
  url: '/shells/business-env-list',
  doctypeId: 'businesses',
  uniqueKey: 'id',
  insertPos: 'start',
  cache: true,
}

const noSettings: BusinessSettings = Object.freeze({})

export function createVyxShell(services: Services): VyxShell {
  const { device, events, http, vyxRowset } = services
  const loads = new Map<number, Promise<void>>()
  const folderEntries = createFolderEntries(services)
  /** By the paths of what was written: the number under which the server knows it again. */
  const unanswered = new Map<string, number>()
  const isLoaded = shallowRef(false)
  let followed = 0
  // Phones fetch them from time to time, for people without a connection too.
  if (!device.info.isPhoneApp) events.on('settingsVersionTold', followSettings)

  return {
    ...folderEntries,
    getRootEntries: () => (isLoaded.value ? folderEntries.getRootEntries() : []),
    async loadEnvironment() {
      await Promise.all([
        vyxRowset.load(shellParams, { doctypeId: 'users' }),
        vyxRowset.load(businessParams, { doctypeId: 'businesses' }),
        services.vyxDoctypeService.load(),
      ])
      isLoaded.value = true
    },
    getEnv,
    getUsettings: () => shellRow().usettings,
    getAllFolders: () => shellRow().folders ?? {},
    getFolders: () => shellRow().folders?.enum ?? [],
    getAvailableFolders: () => shellRow().folders?.available ?? [],
    getAvailableFoldersForSettings: () => shellRow().folders?.availableForSettings ?? [],
    getBusinessEnvData,
    getPartnerEnv: (businessId) => getBusinessEnvData(businessId)?.partnerEnv,
    getBsettings,
    getProfileData(businessId = getEnv().businessId) {
      const profiles = getBsettings().resources?.profile?.[String(businessId)] as Record<string, Record<string, unknown>> | undefined
      return profiles?.profile ?? {}
    },
    async loadBusiness(businessId) {
      if (getBusinessEnvData(businessId)) return
      const load = loads.get(businessId) ?? askForBusiness(businessId).finally(() => loads.delete(businessId))
      loads.set(businessId, load)
      await load
    },
    updateBsettings(businessId, bsettings) {
      const row = getBusinessEnvData(businessId)
      if (row) updateBusinessEnvData({ ...row, bsettings })
    },
    updateBusinessEnvData,
    refreshSettings,
    async refreshPerson() {
      const row = await firstRow('/shells/list', { doctypeId: 'users' })
      if (row) await vyxRowset.updateRowset(shellParams.name, 'create', row)
    },
    applyAppSettings: (edits, txnId = 'create') => writeSettings(edits, txnId),
    deleteAppSettings: (edits, txnId = 'delete') => writeSettings(edits, txnId),
    mayBeWritten: (path) => unanswered.has(path),
    async setupFolderSettings(doctypeId) {
      const folders = getBsettings().folders?.folder?.[String(getEnv().businessId)] as Record<string, FolderRow> | undefined
      if (!folders || !Object.hasOwn(folders, doctypeId)) throw new Error('Invalid doctypeId')
      return folders[doctypeId]!
    },
    getShellRowsetParams: () => ({ name: shellParams.name, key: String((shellRow() as { _ident?: string })._ident) }),
    checkBrixholm: () => getEnv().isBrixholmUser === true,
  }

  function shellRow(): ShellRow {
    const row = vyxRowset.arr(shellParams.name)?.[0]
    if (!row) throw new Error('Nobody is signed in.')
    return vyxRowset.follow(row) as unknown as ShellRow
  }

  function getEnv(): UserEnv {
    const { env } = shellRow()
    env.timezone ??= '+05:30'
    env.deviceInfo ??= device.info
    return env
  }

  function getBsettings(): BusinessSettings {
    return getBusinessEnvData()?.bsettings ?? noSettings
  }

  function getBusinessEnvData(businessId = getEnv().businessId): BusinessEnvRow | undefined {
    const row = vyxRowset.arr(businessParams.name)?.find((each) => each?.id === businessId)
    return row ? withFrozenSettings(vyxRowset.follow(row) as BusinessEnvRow) : undefined
  }

  async function refreshSettings(businessId = getEnv().businessId) {
    if (businessId && businessId !== getEnv().businessId) return askForBusiness(businessId)
    const row = await firstRow('/shells/business-env-list', { doctypeId: 'businesses' })
    if (row) await updateBusinessEnvData(row as BusinessEnvRow)
  }

  /** A tab stays open for days, while an administrator adds a field that nobody may leave out. */
  async function followSettings(version: number) {
    if (version <= followed || !isLoaded.value) return
    followed = version
    const businesses = (vyxRowset.arr(businessParams.name) ?? []) as (BusinessEnvRow | null)[]
    const old = businesses.filter((each) => each && (each.settingsVersion ?? version) < version)
    await Promise.all(old.map((each) => refreshSettings(each!.id))).catch((failure) => {
      // Without an answer the next one tries again.
      if (failure instanceof RequestError && failure.status === undefined) followed = 0
    })
  }

  async function updateBusinessEnvData(row: BusinessEnvRow) {
    // Of two answers the later one may have been asked for first.
    if ((getBusinessEnvData(row.id)?.settingsVersion ?? 0) > (row.settingsVersion ?? Number.POSITIVE_INFINITY)) return
    await vyxRowset.updateRowset(businessParams.name, 'create', withFrozenSettings(row))
  }

  async function writeSettings(userInput: unknown, txnId: string) {
    const paths = Object.keys((userInput as { edits?: object }).edits ?? {}).join()
    const reqId = unanswered.get(paths) ?? newReqId()
    unanswered.set(paths, reqId)
    const row = await http.post<BusinessEnvRow>('/settings/applyTransaction', { txnId, userInput, reqId }).catch((failure) => {
      if (!isUnanswered(failure)) unanswered.delete(paths)
      throw failure
    })
    unanswered.delete(paths)
    await updateBusinessEnvData(row)
    return row
  }

  async function askForBusiness(ownerBusinessId: number): Promise<void> {
    const own = getEnv().businessId
    const [business, partner] = await Promise.all([
      firstRow('/shells/business-env-list', { doctypeId: 'businesses', ownerBusinessId, receiverBusinessId: own }),
      firstRow('/shells/partner-env-list', { ownerBusinessId, partnerBusinessId: own }),
    ])
    if (!business) throw new Error('This business no longer shares any folder with you.')
    await updateBusinessEnvData({ ...(business as BusinessEnvRow), partnerEnv: (partner as PartnerEnv | null) ?? undefined })
  }

  async function firstRow(route: string, filters: Record<string, unknown>): Promise<Row | null | undefined> {
    const { result } = await http.post<ListReply>(route, { filters }, { timeout: readTimeout })
    return result[0]
  }
}

/** The core keeps what it composes by the frozen tree, and no screen makes it reactive. */
function withFrozenSettings(row: BusinessEnvRow): BusinessEnvRow {
  frozen(row.bsettings)
  return row
}
