import type { FastifyInstance } from 'fastify'
import { businessOf, isAdmin, type Session } from 'server/accounts/sessions'
import { recordIn, wholeList } from 'server/body'
import { Refusal, unreadable } from 'server/refusal'
import { type BusinessEnvRow, type Change, changeSettings } from 'server/settings/change'
import { applyDelete, applyDisplayOrder, applyEdits, hasArrived } from 'server/settings/edits'
import { giveBackFolder, takeFolder } from 'server/settings/offers'
import { lastNumbers } from 'server/settings/resource-edits'
import { foldersOf } from 'server/settings/tree'
import { changeUserSettings } from 'server/settings/user-settings'
import type { System } from 'server/system'

/** Settings of the business and of the user, and the folders of which they tell. */
export function settingsRoutes(server: FastifyInstance, system: System) {
  for (const path of ['/settings/applyTransaction', '/folders/applyTransaction']) {
    server.post(path, async ({ body, session }) => {
      const { txnId, userInput, reqId } = recordIn(body)
      return applySettings(system, session, { txnId: String(txnId ?? ''), input: recordIn(userInput), reqId })
    })
  }

  server.post('/settings/numbers', async ({ session }) => {
    if (!isAdmin(session)) throw new Refusal(403, 'Only administrators can see these settings.')
    const businessId = businessOf(session)
    const bsettings = await system.settings.treeOf(system.db, businessId, session.settingsVersion)
    return lastNumbers(system.db, { businessId, bsettings })
  })

  server.post('/folders/list', async ({ session }) => {
    const businessId = businessOf(session)
    const tree = await system.settings.treeOf(system.db, businessId, session.settingsVersion)
    return wholeList(Object.values(foldersOf(tree, businessId)))
  })
}

type Input = Record<string, unknown>

interface SettingsTxn {
  txnId: string
  input: Input
  /** Of a new entry, which may arrive twice. */
  reqId: unknown
}

/** Answers the whole settings of the caller's business. What is written is told by the input, hardly ever by the transaction. */
async function applySettings(system: System, session: Session, txn: SettingsTxn): Promise<BusinessEnvRow> {
  const { txnId, input } = txn
  // Asked before anything is written, because the answer needs a business.
  businessOf(session)
  if (txnId === 'editUserSetting' || txnId === 'deleteUserSetting') {
    await changeUserSettings(system.db, session.userId, userEdits(input))
    return changeSettings(system, session, () => {})
  }
  return changeSettings(system, session, (change) => workFor(change, txn))
}

async function workFor(change: Change, { txnId, input, reqId }: SettingsTxn): Promise<void> {
  if (txnId === 'subscribeFolder' || txnId === 'unSubscribeFolder') {
    if (!isAdmin(change.session)) throw new Refusal(403, 'Only administrators can take folders of other businesses.')
    return txnId === 'subscribeFolder' ? takeFolder(change, input) : giveBackFolder(change, input)
  }
  if (input.displayOrder) return applyDisplayOrder(change, recordIn(input.displayOrder))
  if (!input.edits) return applyDelete(change, pathIn(input))
  const isNew = (txnId === 'create' || txnId === 'txnCreate') && !(await hasArrived(change, reqId))
  applyEdits(change, recordIn(input.edits), isNew)
}

function userEdits(input: Input): [path: string, value: unknown][] {
  return input.edits ? Object.entries(recordIn(input.edits)) : [[pathIn(input), undefined]]
}

function pathIn({ path }: Input): string {
  if (typeof path !== 'string' || !path) throw unreadable()
  return path
}
