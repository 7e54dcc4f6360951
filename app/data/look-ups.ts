import type { Services } from 'app/services'
import { getObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { folderRef, inFolder } from './folder-ref'
import { readTimeout } from './http'
import { objectHash } from './object-hash'
import type { ListReply, Row } from './vyx-rowset'

type Ask = (filters: Record<string, unknown>) => Promise<Row[]>

/** What definitions may ask of a kind's folder by name, for one `type` of question. */
export type LookUps = (ask: Ask, type?: string) => Record<string, ((argument: never) => Promise<unknown>) | undefined>

const categories: Record<string, string> = { productCategory: 'attributes.customFields.productCategory' }

export const contactLookUps: LookUps = (ask) => ({ addressbookList: () => ask({}) })

export const groupLookUps: LookUps = (ask) => ({ groupsList: () => ask({}) })

export const productLookUps: LookUps = (ask, type = '') => {
  const path = Object.hasOwn(categories, type) ? categories[type]! : undefined
  return {
    getById: async (id: number) => (await ask({ id }))[0],
    getPath: path ? async (product: Row) => getObjectValueByKey(product, path) : undefined,
    getElementsByPath: path ? (category: string) => ask({ [path]: category }) : undefined,
  }
}

/** Asks the server for records of a folder. Callers that ask the same at the same time share the answer, or the failure. */
export function createAsk({ http }: Services, doctypeId: string): Ask {
  const running = new Map<string, Promise<Row[]>>()
  return (filters) => {
    const key = objectHash(filters)
    const answer = running.get(key) ?? askFor(filters).finally(() => running.delete(key))
    running.set(key, answer)
    return answer
  }

  async function askFor(filters: Record<string, unknown>): Promise<Row[]> {
    const request = { filters: { ...filters, ...inFolder(folderRef(doctypeId)) } }
    const { result } = await http.post<ListReply>('/txn/list', request, { timeout: readTimeout })
    return result.filter((row) => row !== null)
  }
}
