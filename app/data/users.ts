/*
 * Builds the services for three system doctypes on one shared factory. Questions about permissions
 * and menus are answered synchronously by the doctype service for the current business, while
 * changes are posted straight to the server, past the transaction queue. Folders add the
 * parameters of their list and a way to create it.
 */
import type { Services } from 'app/services'
import type { AppMenuEntry, TxnDef } from 'core/lib/vyx-doctypes'
import type { RowsetParams } from './vyx-rowset'

/** Accounts, businesses and folder definitions: their transactions have routes of their own and change no list. */
export interface SystemDoctypeService {
  permittedTxns(row: Record<string, unknown>): TxnDef[]
  getAppMenu(): AppMenuEntry[] | null
  applyTransaction<Reply>(params: { txnId?: string; row: { id?: unknown }; userInputValues: Record<string, unknown> }): Promise<Reply>
  getDoctypeId(): string
}

export interface FoldersService extends SystemDoctypeService {
  rowsetParams(): RowsetParams
  /** Fetches all folder definitions into their list. */
  rowset(): RowsetParams
}

/** What the server gets when no transaction is named; for accounts nothing. */
const withoutTxn: Record<string, null> = { businesses: null, folders: null }

export const createUsersService = (services: Services) => createSystemDoctypeService(services, 'users')
export const createBusinessesService = (services: Services) => createSystemDoctypeService(services, 'businesses')

export function createFoldersService(services: Services): FoldersService {
  // Builds a new object per call, so a caller that alters its copy does not affect the next one.
  const rowsetParams = (): RowsetParams => ({
    name: 'foldersList',
    url: '/folders/list',
    doctypeId: 'folders',
    uniqueKey: 'id',
    insertPos: 'start',
  })
  return {
    ...createSystemDoctypeService(services, 'folders'),
    rowsetParams,
    rowset: () => services.vyxRowset.create(rowsetParams()),
  }
}

function createSystemDoctypeService({ http, vyxDoctypeService, vyxShell }: Services, doctypeId: string): SystemDoctypeService {
  // The business is read at each call, not once at creation, so answers follow a switch of
  // business.
  const ask = <Answer>(query: string, inputs?: Record<string, unknown>) =>
    vyxDoctypeService.forBusiness(vyxShell.getEnv().businessId).ask<Answer>(doctypeId, query, inputs)

  return {
    // A missing answer becomes an empty list, so callers can loop without a check; `getAppMenu`
    // passes its null on.
    permittedTxns: (row) => ask<TxnDef[]>('permittedTxns', { row }) ?? [],
    getAppMenu: () => ask<AppMenuEntry[]>('appMenu'),
    // The default applies only when `txnId` is undefined: businesses then send null, users send
    // undefined.
    applyTransaction: ({ txnId = withoutTxn[doctypeId], row, userInputValues }) =>
      http.post(`/${doctypeId}/applyTransaction`, {
        txnId,
        id: row.id,
        userInput: userInputValues,
        // The route of the folders says enough.
        ...(doctypeId !== 'folders' && { doctypeId }),
      }),
    getDoctypeId: () => doctypeId,
  }
}
