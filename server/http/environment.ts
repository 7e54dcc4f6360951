import { askFolder, type DoctypeArgs, type FolderRow } from 'core/lib/vyx-doctypes'
import type { FastifyInstance } from 'fastify'
import { partnerEnvOf } from 'server/accounts/environment'
import { businessOf, type Session } from 'server/accounts/sessions'
import { idIn, recordIn, wholeList } from 'server/body'
import { ruleBudget } from 'server/records/rule-budget'
import type { System } from 'server/system'

/** What the app loads first: the caller with his folders, and the settings of the businesses he works with. */
export function environmentRoutes(server: FastifyInstance, system: System) {
  const { db, settings } = system

  server.post('/shells/list', async ({ session }) => {
    const { userId: id, settingsVersion } = session
    const env = { ...session.env, settingsVersion }
    const usettings = await userSettings(system, session)
    return wholeList([{ id, env, usettings, folders: await folderLists(system, session, usettings) }])
  })

  server.post('/shells/business-env-list', async ({ session, body }) => {
    const { ownerBusinessId, targetBusinessId } = filtersIn(body)
    const { businessId: own, settingsVersion } = session
    const id = idIn(ownerBusinessId) ?? idIn(targetBusinessId) ?? own
    if (id === undefined || own === undefined) return wholeList([])
    const bsettings = id === own ? await settings.treeOf(db, own, settingsVersion) : await settings.sharedTree(db, id, session)
    // What a partner shares changes the caller's own version as well.
    return wholeList(bsettings ? [{ id, bsettings, settingsVersion }] : [])
  })

  server.post('/shells/partner-env-list', async ({ session, body }) => {
    const ownerBusinessId = idIn(filtersIn(body).ownerBusinessId)
    const partner = ownerBusinessId !== undefined && (await partnerEnvOf(db, ownerBusinessId, businessOf(session)))
    return wholeList(partner ? [{ ownerBusinessId, ...partner }] : [])
  })
}

const filtersIn = (body: unknown) => recordIn(recordIn(body ?? {}).filters ?? {})

async function userSettings({ db }: System, { userId }: Session): Promise<Record<string, unknown>> {
  const [user] = await db.rows<{ usettings: Record<string, unknown> }>('select usettings from directory.users where id = $1', [userId])
  return user.usettings
}

const folderQueries = { enum: 'enumFolders', available: 'availableFolders', availableForSettings: 'availableFoldersForSettings' }

async function folderLists({ db, settings, doctypes }: System, session: Session, usettings: Record<string, unknown>) {
  const { businessId, env, settingsVersion } = session
  const bsettings = businessId === undefined ? {} : await settings.treeOf(db, businessId, settingsVersion)
  const args: DoctypeArgs = { businessId, env, bsettings, usettings, shared: false, budget: ruleBudget() }
  const list = (query: string) => (askFolder<FolderRow[]>(doctypes, args, 'folders', query) ?? []).map(({ id, label }) => ({ id, label }))
  return Object.fromEntries(Object.entries(folderQueries).map(([name, query]) => [name, list(query)]))
}
