import { isUnanswered, type RequestError } from 'app/data/http'
import type { Services } from 'app/services'
import { reactive } from 'vue'
import type { SessionRow } from './session'

/** What the pages of the sign-up and of the forgotten password share. It lives in memory only. */
export interface SignUp {
  readonly state: WizardState
  /** Starts afresh. */
  resetUserInfo(wizard?: Wizard): void
  /** First step of a sign-up. */
  acceptBusinessProfile(): Promise<void>
  /** Sends a code to the typed number or address. */
  acceptMedium(medium: Medium): Promise<void>
  verifyCode(code: string): Promise<void>
  /** Last step of a sign-up: makes the business and answers the session of its administrator. */
  acceptAdminContact(): Promise<SessionRow>
  /** Last step for who has forgotten his password. */
  setPassword(password: string): Promise<SessionRow>
}

type Wizard = 'signup' | 'forgot_password'
export type Medium = 'mobile' | 'email'

interface WizardState {
  wizard: Wizard | ''
  profile: { bname: string; bxhandle: string; adminName: string; password: string }
  /** The account whose password is forgotten. */
  account: { bxhandle: string; employeeName: string }
  contact: { mobile: string; emailId: string; countryId: number }
  /** Business and administrator as the server has prepared them. */
  prepared?: { businessId: number; employeeId: number; bxhandle: string; employeeName: string }
  /** Where the last code went. */
  medium: Medium
  /** The server's folder that has the code in place of a message. Only who sits at that machine is told. */
  outbox?: string
  verified: Partial<Record<Medium, boolean>>
}

interface ProfileReply {
  businessRow: { id: number; bxhandle: string }
  adminRow: { id: number; name: string }
}

const india = 116

/** Countries whose mobile numbers can be used. */
export const countries = [
  { countryId: 52, countryDialCode: 'Canada (+1)' },
  { countryId: india, countryDialCode: 'India (+91)' },
  { countryId: 244, countryDialCode: 'United States (+1)' },
]

export function createSignUp({ http, session }: Services): SignUp {
  const state = reactive(freshState())
  /** After a lost answer. */
  let mayBeSet = false

  return {
    state,
    resetUserInfo(wizard) {
      Object.assign(state, freshState(wizard))
    },
    async acceptBusinessProfile() {
      const { businessRow, adminRow } = await http.post<ProfileReply>('/acceptBusinessProfile', state.profile)
      state.prepared = {
        businessId: businessRow.id,
        employeeId: adminRow.id,
        bxhandle: businessRow.bxhandle,
        employeeName: adminRow.name,
      }
      state.verified = {}
    },
    async acceptMedium(medium) {
      const { mobile, emailId, countryId } = state.contact
      const mediumInfo = medium === 'mobile' ? mobile : emailId
      const { outbox } = await http.post<{ outbox?: string }>('/acceptMedium', { mediumInfo, countryId, medium })
      Object.assign(state, { medium, outbox })
    },
    async verifyCode(code) {
      await http.post('/verifyMobile', { ...userInfo(), verificationCode: code, medium: state.medium })
      state.verified[state.medium] = true
    },
    acceptAdminContact: () => http.post('/acceptAdminContact', { ...state.prepared, ...state.contact, password: state.profile.password }),
    async setPassword(password) {
      try {
        return await http.post('/setPassword', { ...userInfo(), password })
      } catch (failure) {
        // A code counts once, so a second try is refused although the new password holds.
        const row = mayBeSet && (await session.login({ ...state.account, password }).catch(() => undefined))
        mayBeSet = isUnanswered(failure as RequestError)
        if (row) return row
        throw failure
      }
    },
  }

  function userInfo() {
    const { wizard, account, contact, medium } = state
    return { wizard, mobile: contact.mobile, countryId: contact.countryId, medium, ...(wizard === 'forgot_password' && account) }
  }
}

function freshState(wizard: Wizard | '' = ''): WizardState {
  return {
    wizard,
    profile: { bname: '', bxhandle: '', adminName: '', password: '' },
    account: { bxhandle: '', employeeName: '' },
    contact: { mobile: '', emailId: '', countryId: india },
    prepared: undefined,
    medium: 'mobile',
    outbox: undefined,
    verified: {},
  }
}
