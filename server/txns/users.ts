import type { FieldsOf } from 'core/brxl/records'
import { type ModuleChoice, moduleEdits } from 'core/lib/vyx-doctypes'
import { changePassword, disableAccounts, enableAccounts } from 'server/accounts/account-changes'
import { countTry } from 'server/accounts/attempts'
import { keepAdministrator, peopleFolder } from 'server/accounts/employee-accounts'
import { handleWithoutBusiness } from 'server/accounts/environment'
import { hashPassword } from 'server/accounts/passwords'
import { businessOf, endSession, endSessionsOf, isAdmin, isOperator, type Session } from 'server/accounts/sessions'
import { signIn } from 'server/accounts/sign-in'
import { textsIn } from 'server/body'
import { storeAndFollow } from 'server/db/after-commit'
import { administratorsOf, notify } from 'server/notifications'
import { startBusiness } from 'server/provisioning'
import { Refusal } from 'server/refusal'
import { changeSettings } from 'server/settings/change'
import { applyModules } from 'server/settings/modules'
import type { System } from 'server/system'
import { applyTxn } from './apply'
import type { SystemFunction, SystemRow } from './system-txn'

/** The own account and those of the own business; the administrators of the platform find all. */
export async function findAccount({ db, config }: System, session: Session, id: number): Promise<SystemRow | undefined> {
  const [account] = await db.rows<{ id: number; businessId: number | null; disabled: boolean }>(
    'select id, business_id as "businessId", disabled from directory.users where id = $1 and closed_at is null',
    [id],
  )
  if (!account) return undefined
  const isOwn = id === session.userId || (account.businessId !== null && account.businessId === session.businessId)
  return isOwn || isOperator(config, session) ? account : undefined
}

export const userFunctions: Record<string, SystemFunction> = {
  /** A new colleague: accounts follow the records of people. */
  async vyx_users_txn_create({ system, session, input }) {
    if (!isAdmin(session)) throw new Refusal(403, 'Only administrators can add people.')
    const { name, password } = textsIn(input, 'name', 'password')
    const userInput = { name, attributes: { customFields: { employeeName: name, password } satisfies FieldsOf<typeof peopleFolder> } }
    return applyTxn(system, session, { txnId: 'create', id: null, doctypeId: peopleFolder, userInput })
  },

  async vyx_users_txn_edit({ system, session, input }) {
    const hash = await hashPassword(textsIn(input, 'password').password)
    await system.db.transaction((db) => changePassword(db, session.userId, hash, session.key))
    return [{ id: session.userId }]
  },

  async vyx_users_txn_setupbusiness({ system, session, input }) {
    const { name, userName } = textsIn(input, 'name', 'userName')
    if (!name.trim()) throw new Refusal(422, 'Business Name can not be empty')
    if (!userName.trim()) throw new Refusal(422, 'User Name can not be empty')
    const { userId } = session
    return storeAndFollow(system.db, async (db, afterCommit) => {
      const [person] = await db.rows<{ mobile?: string; mobileCountryId?: number; email?: string }>(
        `select mobile, mobile_country_id as "mobileCountryId", email from directory.users
         where id = $1 and business_id is null for update`,
        [userId],
      )
      if (!person) throw new Refusal(422, 'You belong to a business already.')
      const administrator = { id: userId, name: userName.trim(), ...person }
      const { id, handle } = await startBusiness(system, db, { name: name.trim(), modules: modulesIn(input), administrator })
      const message = `Your Brixholm Handle is "${handle}". Sign in with it as "${userName.trim()}".`
      const notice = { type: 'standardMessage' as const, from: { id, name }, attributes: { message } }
      await notify({ system, db, afterCommit }, notice, [{ userId }])
      return [{ id: userId, businessId: id }]
    })
  },

  vyx_users_txn_editbusinessmodules: ({ system, session, input }) =>
    changeSettings(system, session, (change) => applyModules(change, moduleEdits(change.before)(modulesIn(input)))),

  vyx_users_txn_enable: switchLogin(enableAccounts),
  vyx_users_txn_disable: switchLogin(disableAccounts),

  async vyx_users_txn_delete({ system, row }) {
    await system.db.transaction(async (db) => {
      await db.rows('update directory.users set closed_at = now() where id = $1', [row!.id])
      await endSessionsOf(db, [row!.id])
      if (row!.businessId) await keepAdministrator(db, Number(row!.businessId))
    })
    return [{ id: row!.id }]
  },

  /** Answers the same whether the business exists or not. */
  async vyx_users_txn_applytobusiness({ system, session, input }) {
    const { db } = system
    const { bxhandle } = textsIn(input, 'bxhandle')
    if (!(await countTry(db, `apply ${session.userId}`, { tries: 10, seconds: 3600 }))) throw new Refusal(429, 'Please wait a while.')
    const [business] = await db.rows<{ id: number }>(
      'select id from directory.businesses where lower(handle) = lower($1) and not disabled',
      [bxhandle.trim()],
    )
    const { employeeName, loginName } = session.env
    const message = `${employeeName} (${loginName}) would like to join your business.`
    if (business) {
      const notice = { type: 'standardMessage' as const, from: business, attributes: { message } }
      const administrators = await administratorsOf(db, business.id)
      await storeAndFollow(db, (db, afterCommit) => notify({ system, db, afterCommit }, notice, administrators))
    }
    return [{ id: session.userId }]
  },

  /** As at the front door, where each caller is an address of his own. */
  async vyx_users_txn_authenticate({ system, session, row, input }) {
    const { db } = system
    const [account] = await db.rows<{ bxhandle: string | null; employeeName: string }>(
      `select b.handle as bxhandle, coalesce(u.login_name, u.mobile, '') as "employeeName"
       from directory.users u left join directory.businesses b on b.id = u.business_id where u.id = $1`,
      [row!.id],
    )
    const { password } = textsIn(input, 'password')
    const { bxhandle, employeeName } = account
    const credentials = { bxhandle: bxhandle ?? handleWithoutBusiness, employeeName, password, address: `session of ${session.userId}` }
    await endSession(db, await signIn(system, credentials))
    return [{ id: row!.id }]
  },
}

/** Who comes and goes is decided in each business itself. */
function switchLogin(change: typeof enableAccounts): SystemFunction {
  return async ({ system, session, row }) => {
    if (row!.businessId !== businessOf(session)) throw new Refusal(403, 'Only people of your own business can be changed here.')
    await system.db.transaction((db) => change(db, businessOf(session), [row!.id]))
    return [await findAccount(system, session, row!.id)]
  }
}

function modulesIn({ erp, fieldAutomation }: Record<string, unknown>): ModuleChoice {
  const isOn = (value: unknown) => (value === undefined || value === null ? undefined : value === true || value === 'true')
  return { erp: isOn(erp), fieldAutomation: isOn(fieldAutomation) }
}
