/** Sends a spreadsheet to a folder and follows its import on the server, which goes on whether somebody looks or not. */

import { listName } from 'app/data/folder-ref'
import type { Folder } from 'app/data/folder-service'
import { type RequestError, readTimeout } from 'app/data/http'
import type { PendingMediaFile } from 'app/data/media-files'
import { reactive } from 'vue'

/** What became of a line. It has an id when a record was made of it. */
export interface ResultLine {
  id?: number
  msg: string
}

/** Also of a line that an earlier upload has made a record of: nobody has to do anything about it. */
export const isDone = ({ id, msg }: ResultLine) => Boolean(id) || msg.endsWith(': imported already')

type ServerLine = ResultLine & { EOF?: boolean; error?: string }

interface UploadState {
  lines: ResultLine[]
  /** Texts until the server has counted. */
  total: number | string
  successful: number | ''
  failed: number | ''
  remain: number | ''
  isBusy: boolean
  /** The counters appear with the first file that is sent. */
  hasCounters: boolean
}

interface SpreadsheetUpload {
  state: UploadState
  start(files: PendingMediaFile[] | null | undefined): Promise<void>
  /** Until the server has the file, which is lost if the app starts anew before. */
  sending(): Promise<unknown> | undefined
  /** Looks no more. The folder's list then shows what has come. */
  stop(): void
  /** Lets the server forget the result, unless the import still runs. */
  forget(): Promise<void>
}

const xlsx = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
const second = 1000
/** So many answers without news are normal. */
const patience = 5

export function createSpreadsheetUpload({ ref, services }: Folder, refuseFormat: () => unknown): SpreadsheetUpload {
  const { dialogs, http, vyxRowset, vyxShell } = services
  const { id, businessId } = vyxShell.getEnv()
  const ofLines = `${businessId}exl`
  const ofTotal = `${businessId}exlT`
  const state = reactive<UploadState>({
    lines: [],
    total: '',
    successful: '',
    failed: '',
    remain: '',
    isBusy: false,
    hasCounters: false,
  })
  let timer: ReturnType<typeof setInterval> | undefined
  let idlePolls = 0
  let isAsking = false
  let isStopped = false
  let sending: Promise<unknown> | undefined

  return { state, start, sending: () => sending, stop, forget }

  async function start(files: PendingMediaFile[] | null | undefined) {
    state.isBusy = true
    try {
      const running = await resultOf<ServerLine>(ofLines).catch(noneForUs)
      if (running.length > 0 && !running.at(-1)!.EOF) return refuse('Previous upload file still in process try after same time !!')
      await upload(files?.[0])
    } catch (failure) {
      dialogs.showAlert(failure as Error)
      state.isBusy = false
    }
  }

  /** The last upload went into a folder that is not for him. The server lets only one run at a time, and says so. */
  function noneForUs(failure: RequestError): ServerLine[] {
    if (failure.status === 403) return []
    throw failure
  }

  /** The next question waits for this one. */
  function resultOf<Line>(reqId: string): Promise<Line[]> {
    return http.post('/upload/getUploadResult', { id, reqId }, { timeout: readTimeout })
  }

  function refuse(msg: string) {
    state.lines = [{ msg }]
    state.isBusy = false
  }

  async function upload(file: PendingMediaFile | undefined) {
    if (!file) {
      refuse('Error : File is not Selected')
      dialogs.showAlert({ message: 'Please select file' })
      return
    }
    Object.assign(state, { lines: [{ msg: 'Result Loading .......' }], total: 'Loading.', successful: '', failed: '', remain: '' })
    await forget()
    state.hasCounters = true
    // Some office programs tell the browser a type of their own.
    if (file.obj.type !== xlsx && !/\.xlsx$/i.test(file.obj.name)) {
      dialogs.showAlert({ message: 'Inviald file format' })
      return refuseFormat()
    }
    const form = new FormData()
    form.append('file', file.obj, file.obj.name)
    try {
      sending = http.upload(`/upload/uploadData/${encodeURIComponent(ref.doctypeId)}`, form).finally(() => (sending = undefined))
      await sending
    } catch (failure) {
      const { message } = failure as Error
      state.total = ''
      refuse(`Failed : ${message}`)
      dialogs.showAlert({ message })
      return
    }
    idlePolls = 0
    every(3 * second, askTotal)
  }

  function every(time: number, ask: () => Promise<void>) {
    clearInterval(timer)
    if (!isStopped) timer = setInterval(() => ask().catch((failure) => console.error('The result did not arrive:', failure)), time)
  }

  async function askTotal() {
    const [counted] = await resultOf<{ total?: number }>(ofTotal)
    if (isStopped) return
    if (!counted && idlePolls < patience) {
      idlePolls++
      return
    }
    clearInterval(timer)
    idlePolls = 0
    state.total = counted?.total ?? 0
    if (!counted) {
      refuse('Server Error ! Please report to Brixholm team')
      return askLines()
    }
    if (state.total === 0) {
      Object.assign(state, { successful: 0, failed: 0, remain: 0 })
      return refuse('No record found !')
    }
    every(5 * second, askLines)
    await askLines()
  }

  async function askLines() {
    if (isAsking) return
    isAsking = true
    try {
      const lines = await resultOf<ServerLine>(ofLines)
      if (!isStopped) await take(lines)
    } finally {
      isAsking = false
    }
  }

  /** Each answer holds all lines so far. An import without news may have died, so another can be tried; its end always counts. */
  async function take(lines: ServerLine[]) {
    const end = lines.at(-1)?.EOF ? lines.pop() : undefined
    if (lines.length > state.lines.length) idlePolls = 0
    else if (idlePolls > patience && !end) {
      state.isBusy = false
      return
    }
    idlePolls++
    if (lines.length === 0 && !end) return
    const successful = lines.filter(isDone).length
    const failed = lines.length - successful
    Object.assign(state, { successful, failed, remain: Number(state.total) - lines.length })
    state.lines = end?.error ? [...lines, { msg: end.error }] : lines
    if (!end) return
    state.isBusy = false
    clearInterval(timer)
    await forgetPart(ofLines)
  }

  function stop() {
    clearInterval(timer)
    if (state.hasCounters && !isStopped) vyxRowset.updateRowset(listName(ref), 'reload')
    isStopped = true
  }

  async function forget() {
    clearInterval(timer)
    await forgetPart(ofLines)
    await forgetPart(ofTotal)
  }

  async function forgetPart(reqId: string) {
    await http.post('/common/deleteProgressMessage', { id, reqId }).catch(() => {})
  }
}
