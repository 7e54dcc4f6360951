import type { Services } from 'app/services'
import { type PackedAnswer, unpackRecords } from 'core/utils/vyx-utility/shared-records'
import { sendForm, type UploadOptions } from './send-form'
import { noteServerTime } from './server-time'
import { readList } from './streamed'

/** Every request to the server. */
export interface Http {
  /** Files of the app and other things that are only read. Gives up after 30 seconds. */
  get<Reply>(path: string, options?: RequestOptions): Promise<Reply>
  /** A route such as "/txn/list", or a full address. Rejects with a `RequestError` only. */
  post<Reply>(route: string, body?: unknown, options?: RequestOptions): Promise<Reply>
  /** The same for a long list. Its elements are handed on while the server still works. */
  postStreamed(route: string, body: unknown, options: StreamOptions): Promise<void>
  /** A stored file, where the page cannot fetch it by its address: on a phone that carries no session. */
  getFile(route: string, options?: RequestOptions): Promise<Blob>
  /** Sends files, with the session and the failures of `post`. */
  upload<Reply>(route: string, form: FormData, options?: UploadOptions): Promise<Reply>
}

/** What came back, with its body read. */
export interface Answer {
  reply: { ok: boolean; status: number; headers: Pick<Headers, 'get'> }
  text: string
}

interface RequestOptions {
  signal?: AbortSignal
  /** Milliseconds until the request is given up. A save without a `reqId` has no limit: nobody would know whether it was stored. */
  timeout?: number
  /** Records that repeat in the answer come once. They are frozen, for their places share them. */
  shared?: boolean
  /**
   * For what a phone records by itself. It also leaves a phone that lies in a pocket, where systems hold back what pages ask for, and
   * tells the phone's time, because the clocks of phones are often wrong.
   */
  inBackground?: boolean
}

interface StreamOptions extends Pick<RequestOptions, 'signal'> {
  onElement(element: unknown): void
}

/** For requests that only read: `http.post('/txn/list', body, { timeout: readTimeout })`. */
export const readTimeout = 30_000

/** The one kind of failure; `message` is a sentence for the user. */
export class RequestError extends Error {
  override readonly name = 'RequestError'

  constructor(
    message: string,
    /** Absent when no answer came. */
    readonly status?: number,
    /** Body of the answer. */
    readonly data?: unknown,
    /** The caller gave the request up, so there is nothing to report. */
    readonly aborted = false,
  ) {
    super(message)
  }
}

/** Whether nobody knows what became of the request: no answer came, or that of a gateway whose server is gone. */
export const isUnanswered = ({ status = 0 }: { status?: number }) => status < 400 || (status >= 502 && status <= 504)

const sessionHeader = 'X-ODBSESSID'
const clockHeader = 'X-Device-Time'
const settingsHeader = 'X-Settings-Version'
const sessionKey = 'ODBSESSID'

export function createHttp({ config, device, events, localStore }: Services): Http {
  return {
    get: (path, options) => request(path, { method: 'GET' }, { timeout: readTimeout, ...options }),
    async post<Reply>(route: string, body: unknown = {}, options: RequestOptions = {}) {
      if (!options.shared) return post<Reply>(route, body, options)
      return unpackRecords<Reply>(await post<PackedAnswer>(`${route}?shared=1`, body, options))
    },
    async postStreamed(route, body, { signal, onElement }) {
      // What is left of a whole list is nothing, of a broken one something that cannot be read.
      await post(route, body, { signal }, async ({ body: list }) => (list && (await readList(list, onElement)) ? '' : '['))
    },
    async getFile(route, options) {
      const address = addressOf(route)
      let content = new Blob()
      await request(address, { headers: withoutType(headersFor(address)) }, { timeout: readTimeout, ...options }, async (reply) => {
        content = await reply.blob()
        return ''
      })
      return content
    },
    async upload(route, form, options) {
      const address = addressOf(route)
      const headers = withoutType(headersFor(address))
      const sent = sendForm(address, form, headers, options).catch(() => {
        throw noAnswer(options?.signal?.aborted)
      })
      return take(address, await sent, headers)
    },
  }

  async function post<Reply>(route: string, body: unknown, options?: RequestOptions, read?: ReadText): Promise<Reply> {
    if (device.info.isPhoneApp && !device.isOnline()) throw noAnswer()
    const address = addressOf(route)
    const headers = { ...headersFor(address), ...(options?.inBackground && { [clockHeader]: String(Date.now()) }) }
    return request(address, { method: 'POST', headers, body: JSON.stringify(body) }, options, read)
  }

  async function request<Reply>(address: string, init: RequestInit, options: RequestOptions = {}, read?: ReadText): Promise<Reply> {
    const isHidden = options.inBackground && device.info.isPhoneApp && document.hidden
    return take(address, await (isHidden ? sendThroughShell(address, init) : send(address, init, options, read)), init.headers)
  }

  function take<Reply>(address: string, { reply, text }: Answer, sent: RequestInit['headers'] = {}): Reply {
    keepSession(address, reply)
    if (device.info.isPhoneApp && isOwnServer(address)) noteServerTime(localStore, reply.headers.get('date'))
    const version = isOwnServer(address) && Number(reply.headers.get(settingsHeader))
    if (version) events.broadcast('settingsVersionTold', version)
    const data = readBody(text)
    if (reply.ok && data !== undefined) return data as Reply
    // An answer that took long may speak of the session before.
    const isOfNow = (sent as Record<string, string>)[sessionHeader] === (localStore.get(sessionKey) || undefined)
    if (reply.status === 401 && isOwnServer(address) && isOfNow) forgetSession()
    throw new RequestError(messageIn(data) ?? unreadable(reply.status), reply.status, data)
  }

  function addressOf(route: string) {
    return /^\w+:\/\//.test(route) ? route : `${config.webServerBaseUrl}/${route.replace(/^\//, '')}`
  }

  function headersFor(address: string) {
    const session = isOwnServer(address) && localStore.get(sessionKey)
    return { 'content-type': 'application/json', ...(session && { [sessionHeader]: session }) }
  }

  function keepSession(address: string, reply: Answer['reply']) {
    const session = reply.ok && isOwnServer(address) && reply.headers.get(sessionHeader)
    if (session) localStore.set(sessionKey, session)
  }

  /** No other server learns the session id or may replace it. */
  function isOwnServer(address: string) {
    return [config.webServerBaseUrl, config.gpsServerBaseUrl].some((base) => base !== undefined && address.startsWith(`${base}/`))
  }

  function forgetSession() {
    const wasSignedIn = localStore.get('employeeId') !== undefined
    for (const key of [sessionKey, 'businessId', 'loginName', 'employeeId']) localStore.remove(key)
    if (wasSignedIn) events.broadcast('sessionEnded', {})
  }
}

/** While the server is started anew, the proxy before it answers. */
const unreadable = (status: number) =>
  status >= 502 && status <= 504
    ? 'The server does not answer. Please try again in a moment.'
    : 'The server gave no answer that can be read.'

const withoutType = ({ 'content-type': _type, ...headers }: Record<string, string>) => headers

/** How the text of a good answer is read. */
type ReadText = (reply: Response) => Promise<string>

const wholeText: ReadText = (reply) => reply.text()

/** Joins the two ways to give up by hand: many phones do not know `AbortSignal.any` yet. */
async function send(address: string, init: RequestInit, { signal, timeout }: RequestOptions, read = wholeText): Promise<Answer> {
  const sending = new AbortController()
  const giveUp = () => sending.abort()
  const timer = timeout === undefined ? undefined : setTimeout(giveUp, timeout)
  if (signal?.aborted) giveUp()
  signal?.addEventListener('abort', giveUp)
  try {
    const reply = await fetch(address, { ...init, signal: sending.signal })
    return { reply, text: await (reply.ok ? read : wholeText)(reply) }
  } catch {
    throw noAnswer(signal?.aborted)
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', giveUp)
  }
}

async function sendThroughShell(address: string, init: RequestInit): Promise<Answer> {
  const { askShell } = await import('./ask-shell')
  return askShell(address, init).catch(() => {
    throw noAnswer()
  })
}

const noAnswer = (aborted = false) => new RequestError('No network connection', undefined, undefined, aborted)

/** An answer without a body counts as an empty record, one that is no JSON as none. */
function readBody(text: string): unknown {
  try {
    return text ? JSON.parse(text) : {}
  } catch {
    return undefined
  }
}

function messageIn(data: unknown): string | undefined {
  const message = (data as { message?: unknown } | null | undefined)?.message
  return typeof message === 'string' && message ? message : undefined
}
