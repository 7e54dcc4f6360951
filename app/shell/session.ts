import { readTimeout } from 'app/data/http'
import { serverTimeKey } from 'app/data/server-time'
import type { Services } from 'app/services'
import { shallowRef } from 'vue'

/** Who is signed in. Kept in the browser, so that a reload asks nobody. */
export interface Session {
  isLoggedIn(): boolean
  getCurrentSession(): SessionInfo
  /** The session of somebody who belongs to a business. */
  isCurrentSessionValid(): SessionInfo | undefined
  /** Resolves with the session row, which becomes the session through `createSession`. */
  login(credentials: LoginCredentials): Promise<SessionRow>
  /** Rejects when the server does not answer; the user then stays signed in. */
  logout(): Promise<void>
  /** Makes the session from a row of the server, or from what is stored. */
  createSession(row?: SessionRow): void
  /** Asks the server whether the session still lives. If not, the event "sessionEnded" follows. */
  verifySession(): Promise<SessionRow>
  /** From now on nobody is signed in. */
  end(): void
}

interface SessionInfo {
  employeeId?: number
  businessId?: number
  employeeName?: string
  businessName?: string
  loginName?: string
  groups?: string[]
}

/** What the server answers when a session begins. */
export interface SessionRow {
  employeeId?: number | string
  businessId?: number | string
  addressbookMemberName?: string
  businessName?: string
  loginName?: string
  groups?: string[]
}

interface LoginCredentials {
  bxhandle: string
  employeeName: string
  password: string
  isInternalLogin?: boolean
}

const sessionKeys = ['employeeId', 'businessId', 'employeeName', 'businessName', 'loginName', 'groups'] as const
const ownerKey = 'storageOwner'
/** These belong to the device, whoever uses it. */
const deviceKeys = ['ODBSESSID', 'appConfig', 'appRegId', 'minSupportedAppVersion', serverTimeKey]

export function createSession({ events, http, localStore }: Services): Session {
  const current = shallowRef<SessionInfo>({})

  return {
    isLoggedIn: () => current.value.employeeId !== undefined,
    getCurrentSession: () => ({ ...current.value }),
    isCurrentSessionValid: () => (current.value.employeeId && current.value.businessId ? { ...current.value } : undefined),
    login: (credentials) =>
      http.post(credentials.isInternalLogin ? '/internal-dologin' : '/dologin', credentials, { timeout: readTimeout }),
    async logout() {
      await http.post('/logout', {}, { timeout: readTimeout })
      end()
    },
    createSession(row) {
      const session = row ? readRow(row) : readStored()
      if (session.employeeId === undefined) return
      if (row) store(session)
      current.value = session
    },
    verifySession,
    end,
  }

  async function verifySession(): Promise<SessionRow> {
    const row = await http.post<SessionRow>('/auth/verifySession', {}, { timeout: readTimeout }).catch(() => {
      throw new Error('Unable to verify session')
    })
    if (toNumber(row.employeeId) === current.value.employeeId) return row
    forgetStored()
    events.broadcast('sessionEnded', { isExpired: true })
    return row
  }

  function readStored(): SessionInfo {
    const stored = Object.fromEntries(sessionKeys.map((key) => [key, localStore.get(key)]))
    return {
      ...stored,
      employeeId: toNumber(stored.employeeId),
      businessId: toNumber(stored.businessId),
      groups: readList(stored.groups),
    }
  }

  function store(session: SessionInfo) {
    const owner = `${session.employeeId}@${session.businessId ?? ''}`
    if ((localStore.get(ownerKey) ?? owner) !== owner) removeFormerOwner()
    localStore.set(ownerKey, owner)
    for (const key of sessionKeys) {
      if (session[key] === undefined) localStore.remove(key)
      else localStore.set(key, session[key])
    }
  }

  /** Pages, times and lists that somebody else left on this device. */
  function removeFormerOwner() {
    const kept = deviceKeys.map((key) => [key, localStore.get(key)] as const)
    localStore.removeAll()
    for (const [key, value] of kept) if (value !== undefined) localStore.set(key, value)
  }

  function end() {
    current.value = {}
    forgetStored()
  }

  /** The app still knows who was signed in, and whose work is open. */
  function forgetStored() {
    for (const key of sessionKeys) localStore.remove(key)
  }
}

function readRow({ employeeId, businessId, addressbookMemberName, businessName, loginName, groups }: SessionRow): SessionInfo {
  return {
    employeeId: toNumber(employeeId),
    businessId: toNumber(businessId),
    employeeName: addressbookMemberName ?? undefined,
    businessName: businessName ?? undefined,
    loginName: loginName ?? undefined,
    groups: groups ?? undefined,
  }
}

function toNumber(id: unknown): number | undefined {
  const number = Number.parseInt(String(id), 10)
  return Number.isNaN(number) ? undefined : number
}

/** A damaged text shall not keep the app from starting. */
function readList(text = 'null'): string[] | undefined {
  try {
    return JSON.parse(text) ?? undefined
  } catch {
    return undefined
  }
}
