import type { Services } from 'app/services'
import type { Storage } from 'app/shell/device/storage'
import { shallowRef } from 'vue'
import { folderRef, ownListName } from '../folder-ref'
import { RequestError, readTimeout } from '../http'
import { filesIn, isStillThere, replaceFiles, toldAbout, uploadFile, uploadOf } from '../media-files'
import type { Row, RowsetParams } from '../vyx-rowset'
import { listFunctions } from '../vyx-rowset/fetching'
import type { NewRecord, PendingtxnsService } from './pending-txns'
import { createRecordFiles, isKept, type KeptFile, partsOf, type WaitingRecord } from './record-files'

/** Records that were made on this phone and are not on the server yet. They are sent one after another, the oldest first. */
export interface WaitingRecords extends Omit<PendingtxnsService, 'records' | 'settled'> {
  /** Reads the signed-in person's records into a list, with the damaged ones, whose owner nobody knows. Of one folder, or of all. */
  rowset(doctypeId?: string): RowsetParams
  list(doctypeId?: string): Promise<PendingTxnRow[]>
  /** The line whose record is on its way. */
  readonly sending: string | undefined
  /** Refused records get another try with the next run. */
  tryRefused(): void
  /** The record of a line with its files, for the form in which it is corrected. */
  open(row: PendingTxnRow): Promise<Row>
  /** Puts the corrected record in the place of the refused one. */
  correct(row: PendingTxnRow, userInput: NewRecord['userInput']): Promise<void>
  openFile(file: KeptFile): Promise<File | undefined>
}

/** One line of the list. */
export interface PendingTxnRow extends Row {
  /** The name of its file. */
  id: string
  /** The folder in words. */
  label: string
  doctypeId: string
  txnId: string
  txnDate?: unknown
  /** Absent when the file is damaged. */
  row?: WaitingRecord
  refused?: string
}

const listParams: RowsetParams = {
  name: 'pendingtxnsPendingList',
  service: 'vyxPendingtxnsService',
  fn: 'getPendingList',
  doctypeId: 'pendingtxns',
  uniqueKey: 'id',
  insertPos: 'end',
}

listFunctions['vyxPendingtxnsService.getPendingList'] = async ({ vyxPendingtxnsService }, { doctypeId }) => {
  const result = await (await vyxPendingtxnsService.records()).list(doctypeId as string | undefined)
  return { result, rowCount: result.length }
}

/** By the phone's clock of then, also for a damaged record. */
export const writtenAt = ({ id }: PendingTxnRow) => new Date(partsOf(id).time)

/** Another try brings the same answer, until the record or a rule of its folder is changed. */
const refusals = [400, 403, 404, 413, 422]

export function createWaitingRecords(services: Services, storage: Storage): WaitingRecords {
  const { device, dialogs, records, session, vyxRowset, vyxShell } = services
  const files = createRecordFiles(storage)
  const sending = shallowRef<string>()
  /** Refused since the app was started. */
  const refusedNow = new Set<string>()
  /** The last work on each file: nobody corrects or deletes what is on its way. */
  const atWork = new Map<string, Promise<unknown>>()
  /** Of pages that show what waits in all folders. */
  const wholeLists = new Set<string>()
  /** How many lists are being read, and what has gone meanwhile. */
  let readings = 0
  const goneMeanwhile = new Set<string>()
  let running: Promise<number> | undefined
  let isAskedFor = false

  return {
    async keep({ folder, folderLabel, reqId, userInput }) {
      const savedBy = signedIn()
      const name = await files.newName(folder.doctypeId)
      const record = await files.writeWithFiles(name, { userInput, reqId, savedBy, folderLabel, targetBusinessId: folder.businessId })
      await vyxRowset.updateRowset(listParams.name, 'create', rowOf(name, record))
      sendSoon()
    },
    syncTxns,
    async deleteTxns(rows) {
      for (const { id } of rows) {
        await inTurn(id, () => files.remove(id))
        await dropLine(id)
      }
      return rows.length
    },
    countOwn: async () => (await readAll()).filter(({ row }) => row).length,

    rowset(doctypeId) {
      const name = ownListName(listParams.name)
      if (!doctypeId) wholeLists.add(name)
      return vyxRowset.create({ ...listParams, name, fnArgs: { doctypeId } }, {}, { pageSize: Number.MAX_SAFE_INTEGER })
    },
    async list(doctypeId) {
      readings++
      try {
        return (await readAll(doctypeId)).filter(({ id }) => !goneMeanwhile.has(id))
      } finally {
        readings--
        setTimeout(dropGone)
      }
    },
    get sending() {
      return sending.value
    },
    tryRefused: () => refusedNow.clear(),
    async open({ row }) {
      const { userInput } = row!
      const opened = new Map<string, unknown>()
      for (const file of filesIn(userInput, isKept)) opened.set(file.url, await files.open(file))
      return replaceFiles(userInput, isKept, ({ url }) => opened.get(url)) as Row
    },
    async correct({ id }, userInput) {
      await inTurn(id, async () => {
        const before = await files.read(id)
        if (!before || before === 'damaged') throw new Error('This record has been sent meanwhile. You find it in its folder.')
        const record = await files.writeWithFiles(id, { ...before, userInput, refused: undefined }, before)
        await vyxRowset.updateRowset(listParams.name, 'update', rowOf(id, record))
      })
      sendSoon()
    },
    openFile: async (file) => (await files.open(file))?.obj,
  }

  async function readAll(doctypeId?: string): Promise<PendingTxnRow[]> {
    const names = (await files.names()).filter((name) => !doctypeId || partsOf(name).doctypeId === doctypeId)
    const read = await Promise.all(names.map(async (name) => [name, await files.read(name)] as const))
    return read.flatMap(([name, record]) => (record === 'damaged' || (record && isOwn(record)) ? rowOf(name, record) : []))
  }

  function signedIn(): WaitingRecord['savedBy'] {
    const { employeeId, businessId } = session.getCurrentSession()
    return { employeeId, businessId }
  }

  function isOwn({ savedBy }: WaitingRecord): boolean {
    const { employeeId, businessId } = signedIn()
    return employeeId !== undefined && savedBy.employeeId === employeeId && savedBy.businessId === businessId
  }

  /** Nobody waits for it: what fails gets its next try with the next run. */
  function sendSoon() {
    if (device.isOnline()) syncTxns().catch(() => {})
  }

  function syncTxns(): Promise<number> {
    isAskedFor = true
    running ??= sendAll()
    return running
  }

  async function sendAll(): Promise<number> {
    let count = 0
    try {
      while (isAskedFor) {
        isAskedFor = false
        for (const name of await files.names()) {
          if (await inTurn(name, () => sendOwn(name))) count++
        }
      }
      return count
    } finally {
      running = undefined
    }
  }

  /** False for what is not to be sent: other people's records, and damaged ones. */
  async function sendOwn(name: string): Promise<boolean> {
    const record = await files.read(name)
    if (!record || record === 'damaged' || !isOwn(record)) return false
    if (record.refused && refusedNow.has(name)) throw new Error(record.refused)
    if (!device.isOnline()) throw new RequestError('No network connection')
    sending.value = name
    try {
      await send(name, record)
    } catch (failure) {
      if (refusals.includes((failure as RequestError).status!)) await noteRefusal(name, record, (failure as Error).message)
      throw failure
    } finally {
      sending.value = undefined
    }
    await files.remove(name, record)
    await dropLine(name)
    return true
  }

  async function send(name: string, record: WaitingRecord) {
    const { userInput, reqId, targetBusinessId } = record
    for (const file of filesIn(userInput, isKept)) {
      if (file.id !== undefined && isStillThere(file)) continue
      Object.assign(file, await upload(file, userInput))
      // A line that breaks every minute still brings one file after the other.
      await files.note(name, record)
    }
    const rows = await records.applyTransaction({
      folder: folderRef(partsOf(name).doctypeId, targetBusinessId),
      txnId: 'create',
      userInput: replaceFiles(userInput, isKept, ({ id }) => id) as WaitingRecord['userInput'],
      reqId,
      route: '/txn/apply',
      timeout: readTimeout,
    })
    if (rows.length === 0) throw new Error('This record is still being saved.')
  }

  async function upload(kept: KeptFile, userInput: object) {
    const file = await files.open(kept)
    if (!file) throw new RequestError(`"${kept.name}" is no longer on this phone.`, 404)
    await uploadFile(services, file, { ...toldAbout(userInput), patience: readTimeout })
    return uploadOf(file.obj)
  }

  async function noteRefusal(name: string, record: WaitingRecord, refused: string) {
    refusedNow.add(name)
    await files.note(name, { ...record, refused })
    await vyxRowset.updateRowset(listParams.name, 'update', rowOf(name, { ...record, refused }))
    const isSeen = [...wholeLists].some(vyxRowset.getRowset)
    if (!record.refused && !isSeen) dialogs.showNotice(`${record.folderLabel}: a record was refused. Correct it in "Pending Txns".`)
  }

  /** A list that loses rows while it is read would be read again and again. */
  async function dropLine(name: string) {
    goneMeanwhile.add(name)
    await dropGone()
  }

  async function dropGone() {
    if (readings > 0 || goneMeanwhile.size === 0) return
    const gone = [...goneMeanwhile]
    goneMeanwhile.clear()
    await vyxRowset.updateRowset(listParams.name, 'delete', gone)
  }

  function inTurn<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
    const done = (atWork.get(name) ?? Promise.resolve()).then(work)
    const settled = done.then(
      () => {},
      () => {},
    )
    atWork.set(name, settled)
    settled.then(() => atWork.get(name) === settled && atWork.delete(name))
    return done
  }

  function rowOf(name: string, read: WaitingRecord | 'damaged'): PendingTxnRow {
    const { doctypeId, txnId } = partsOf(name)
    const row = read === 'damaged' ? undefined : read
    const label = row?.folderLabel ?? vyxShell.getFolderById(doctypeId)?.label ?? doctypeId
    return { id: name, label, doctypeId, txnId, txnDate: row?.userInput.txnDate, row, refused: row?.refused }
  }
}
