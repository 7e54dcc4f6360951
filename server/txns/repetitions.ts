/** New records that repeat stored ones, such as the second attendance of a day: which records they mean. */
import type { Connection } from 'server/records/records'
import type { RecordRow } from 'server/records/tables'
import type { TxnRequest } from './txn-request'

interface Repetitions {
  /** Looks for the records of several requests of one folder, in one query. */
  find(requests: TxnRequest[]): Promise<void>
  /** The record that the request repeats, stored or made by an earlier request. */
  recordOf(request: TxnRequest): Promise<number | string | undefined>
  /** The record that the request has made or changed. */
  note(request: TxnRequest, id: number | string): void
}

/** `expect` gives the input of a request as a row, if it can be read. */
export function createRepetitions(connection: Connection, expect: (request: TxnRequest) => RecordRow | undefined): Repetitions {
  const keys = new Map<TxnRequest, string | undefined>()
  const records = new Map<string, number | string>()
  return {
    find,
    async recordOf(request) {
      if (!rulesOf(request)) return undefined
      if (!keys.has(request)) await find([request])
      return records.get(keys.get(request) ?? '')
    },
    note(request, id) {
      const key = keys.get(request)
      if (key) records.set(key, id)
    },
  }

  async function find(requests: TxnRequest[]) {
    const repeating = requests.filter(rulesOf)
    if (!repeating.length) return
    const { folder } = repeating[0]
    const rules = rulesOf(repeating[0])!
    const nameOf = (row: RecordRow) => {
      const key = rules.keyOf(folder, row)
      return key && `${folder.ownerBusinessId}/${folder.id}/${key}`
    }
    const rows: RecordRow[] = []
    for (const request of repeating) {
      const row = expect(request)
      const key = row && nameOf(row)
      keys.set(request, key)
      if (key) rows.push(row)
    }
    if (!rows.length) return
    for (const row of await rules.find(connection.db, folder, rows)) {
      const key = nameOf(row)
      if (key) records.set(key, row.id)
    }
  }
}

const rulesOf = ({ ids, functions }: TxnRequest) => (ids.length ? undefined : functions.others.find(({ repeats }) => repeats)?.repeats)
