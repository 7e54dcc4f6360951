import type { Services } from 'app/services'
import type { AppMenuEntry, TxnDef } from 'core/lib/vyx-doctypes'

/** Accounts and businesses: their transactions have routes of their own and change no list. */
export interface SystemDoctypeService {
  permittedTxns(row: Record<string, unknown>): TxnDef[]
  getAppMenu(): AppMenuEntry[] | null
  applyTransaction<Reply>(params: { txnId?: string; row: { id?: unknown }; userInputValues: Record<string, unknown> }): Promise<Reply>
  getDoctypeId(): string
}

/** What the server gets when no transaction is named; for accounts nothing. */
const withoutTxn: Record<string, null> = { businesses: null }

export const createUsersService = (services: Services) => createSystemDoctypeService(services, 'users')
export const createBusinessesService = (services: Services) => createSystemDoctypeService(services, 'businesses')

function createSystemDoctypeService({ http, vyxDoctypeService, vyxShell }: Services, doctypeId: string): SystemDoctypeService {
  const ask = <Answer>(query: string, inputs?: Record<string, unknown>) =>
    vyxDoctypeService.forBusiness(vyxShell.getEnv().businessId).ask<Answer>(doctypeId, query, inputs)

  return {
    permittedTxns: (row) => ask<TxnDef[]>('permittedTxns', { row }) ?? [],
    getAppMenu: () => ask<AppMenuEntry[]>('appMenu'),
    applyTransaction: ({ txnId = withoutTxn[doctypeId], row, userInputValues }) =>
      http.post(`/${doctypeId}/applyTransaction`, { txnId, id: row.id, userInput: userInputValues, doctypeId }),
    getDoctypeId: () => doctypeId,
  }
}
