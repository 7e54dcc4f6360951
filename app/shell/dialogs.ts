import { type RequestError, readTimeout } from 'app/data/http'
import type { Services } from 'app/services'
import type { FieldDef } from 'core/utils/vyx-utility/records'
import { type Component, markRaw, ref, shallowReactive, shallowRef } from 'vue'
import { useSessionEnd } from './session-end'

/** Everything that lies over a page: questions and messages, the loader, the progress bar. */
export interface Dialogs {
  /** The one on screen. Others wait in line. */
  readonly open: OpenDialog | undefined
  /** A short word that goes by itself and waits for nobody. */
  readonly notice: string | undefined
  /** Takes a message, or whatever was thrown or rejected. */
  showAlert(message: DialogText | Error): Promise<void>
  /** The text may hold markup: escape the values in it. */
  showConfirm(message: DialogText | { component: Component; title?: string }): Promise<boolean>
  /** A question whose answers have words of their own. Nothing when it is left open. */
  showChoice(question: { title?: string; message: string; yes: string; no?: string } & Passing): Promise<boolean | undefined>
  /** The typed text, or the empty text when cancelled. */
  showPrompt(message: DialogText): Promise<string>
  /** The typed password, or `false` for the other answer. The empty text when it is left open. */
  showPassword(question: { title: string; message: string; no: string } & Passing): Promise<string | false>
  /** What became of each of several records. */
  showStatusDetail(details: StatusDetail): Promise<void>
  /** True after "Ok". The fields stand in their `displayOrder`; their values are written into `result` meanwhile. */
  showModalForm(form: ModalForm): Promise<boolean>
  /** A longer answer on a page of its own, as it stands or as markup. */
  showResponse(details: { title?: string; text: string }, mode?: 'text' | 'html'): Promise<void>
  showNotice(text: string): void
}

interface DialogText {
  message: string
  title?: string
}

/** A question that closes by itself, left open, when there is nothing more to ask. */
interface Passing {
  until?: Promise<unknown>
}

interface StatusDetail {
  message: { title?: string; status?: string; err?: string }[]
  notes?: string
}

interface ModalForm {
  title?: string
  fields: FieldDef[]
  result: Record<string, unknown>
}

export type DialogKind = 'alert' | 'confirm' | 'prompt' | 'password' | 'statusDetail' | 'modalForm' | 'response'

export interface OpenDialog {
  kind: DialogKind
  title: string
  message?: string
  component?: Component
  details?: StatusDetail
  form?: ModalForm
  asMarkup?: boolean
  /** Of a choice: the words of its answers. */
  yes?: string
  no?: string
  /** First the dialog closes, then the asker gets the answer, then the next one opens. */
  answer(value?: unknown): void
  /** The answer of somebody who leaves without one. */
  cancel(): void
}

const noticeTime = 4000

export function createDialogs(services: Services): Dialogs {
  const open = shallowRef<OpenDialog>()
  const notice = ref<string>()
  const waiting: OpenDialog[] = []
  let noticeTimer: ReturnType<typeof setTimeout>

  return {
    get open() {
      return open.value
    },
    get notice() {
      return notice.value
    },
    async showAlert(message) {
      // Who is asked for his password needs no other word about it.
      const isAskedAlready = (message as RequestError | undefined)?.status === 401 && useSessionEnd(services).isUnderWay
      if (!isAskedAlready) await ask({ kind: 'alert', title: 'Alert' }, textOf(message), undefined)
    },
    showConfirm: (message) => ask({ kind: 'confirm', title: 'Confirm' }, asMarkup(textOf(message)), false),
    showChoice: (question) => ask<boolean | undefined>({ kind: 'confirm', title: 'Confirm' }, question, undefined),
    showPrompt: (message) => ask({ kind: 'prompt', title: 'Prompt' }, textOf(message), ''),
    showPassword: (question) => ask<string | false>({ kind: 'password', title: question.title }, question, ''),
    showStatusDetail: (details) => ask({ kind: 'statusDetail', title: 'Status Info' }, { details }, undefined),
    showModalForm: (form) => ask({ kind: 'modalForm', title: form?.title ?? '' }, formOf(form), false),
    showResponse: ({ title, text }, mode) =>
      ask({ kind: 'response', title: title ?? 'Details' }, { message: text, asMarkup: mode === 'html' }, undefined),
    showNotice(text) {
      clearTimeout(noticeTimer)
      notice.value = text
      noticeTimer = setTimeout(() => (notice.value = undefined), noticeTime)
    },
  }

  function ask<Answer>(
    kind: Pick<OpenDialog, 'kind' | 'title'>,
    content: (Partial<OpenDialog> & Passing) | undefined,
    cancelled: Answer,
  ): Promise<Answer> {
    if (!content) return Promise.resolve(cancelled)
    return new Promise((resolve) => {
      const answer = (value: unknown) => {
        if (open.value !== dialog) return
        open.value = undefined
        resolve(value as Answer)
        setTimeout(showNext)
      }
      const dialog: OpenDialog = { ...kind, ...content, title: content.title ?? kind.title, answer, cancel: () => answer(cancelled) }
      waiting.push(dialog)
      showNext()
      const pass = () => {
        if (waiting.includes(dialog)) waiting.splice(waiting.indexOf(dialog), 1)
        else dialog.cancel()
        resolve(cancelled)
      }
      content.until?.then(pass, pass)
    })
  }

  function showNext() {
    if (!open.value) open.value = waiting.shift()
  }
}

/** Only a text or a component with an optional title is shown; anything else is a mistake of the caller. */
function textOf(given: unknown): Partial<OpenDialog> | undefined {
  const message = failureText(given) ?? given
  if (isDialogText(message)) return 'component' in message ? { ...message, component: markRaw(message.component as Component) } : message
  console.error('ERROR - missing "message" key : ', given)
  return undefined
}

function formOf(form: ModalForm): Partial<OpenDialog> | undefined {
  if (Array.isArray(form?.fields) && typeof form.result === 'object' && form.result !== null) return { form }
  console.error('ERROR - modal form called with invalid params', form)
  return undefined
}

const asMarkup = (content: Partial<OpenDialog> | undefined) => content && { ...content, asMarkup: true }

/** An error, or a reply whose body holds the message. */
function failureText(given: unknown): DialogText | undefined {
  if (given instanceof Error) return { message: given.message }
  const body = (given as { data?: { message?: string } } | null | undefined)?.data
  return body?.message ? { message: body.message } : undefined
}

function isDialogText(given: unknown): given is Partial<OpenDialog> {
  if (typeof given !== 'object' || given === null) return false
  const { message, component, title, ...others } = given as Record<string, unknown>
  const isSet = (value: unknown) => value !== undefined && value !== null
  return isSet(message) !== isSet(component) && !('title' in given && !isSet(title)) && Object.keys(others).length === 0
}

/** Covers the page while something is under way, and goes when the last user is done. */
export interface Loader {
  readonly shown: boolean
  readonly text: string
  during<Result>(work: Promise<Result> | (() => Promise<Result>), text?: string): Promise<Result>
  /** Uncovers the page although work goes on, for something else that shows it. */
  hide(): void
}

/** Quick work shall not flash. */
const loaderDelay = 200

export function createLoader(): Loader {
  const users = shallowReactive<{ text?: string }[]>([])
  const covers = ref(false)
  let timer: ReturnType<typeof setTimeout>

  return {
    hide,
    get shown() {
      return covers.value
    },
    get text() {
      return users.findLast((user) => user.text)?.text ?? 'Loading...'
    },
    async during(work, text) {
      const user = { text }
      if (users.push(user) === 1) timer = setTimeout(() => (covers.value = true), loaderDelay)
      try {
        return await (typeof work === 'function' ? work() : work)
      } finally {
        if (users.includes(user)) users.splice(users.indexOf(user), 1)
        if (users.length === 0) hide()
      }
    },
  }

  function hide() {
    clearTimeout(timer)
    users.splice(0)
    covers.value = false
  }
}

/** The bar for work that takes long, in place of the loader. A local bar is moved by its caller, a remote one follows what the server reports. */
export interface Progress {
  readonly shown: boolean
  /** Percent. */
  readonly value: number
  readonly message: string
  show(options?: { reqId?: string; value?: number; source?: 'local' | 'remote'; message?: string }): void
  update(options: { value: number }): void
  hide(): void
}

const pollTime = 2000
const doneTime = 200
/** Without news a remote bar creeps up to here, so that people see that something happens. */
const creepLimit = 20

export function createProgress({ http, loader }: Services): Progress {
  const bar = shallowReactive({ shown: false, value: 0, message: '' })
  let source = 'local'
  let poll: ReturnType<typeof setInterval>

  return {
    get shown() {
      return bar.shown
    },
    get value() {
      return bar.value
    },
    get message() {
      return bar.message
    },
    show(options = {}) {
      loader.hide()
      clearInterval(poll)
      source = options.source ?? 'local'
      Object.assign(bar, { shown: true, value: wholeNumber(options.value) || 1, message: options.message ?? '' })
      if (source === 'remote') poll = setInterval(() => askServer(options.reqId), pollTime)
    },
    update,
    hide,
  }

  function update({ value }: { value: number }) {
    bar.value = wholeNumber(value) ?? bar.value
    if (source === 'remote' && bar.value >= 100) setTimeout(hide, doneTime)
  }

  function hide() {
    clearInterval(poll)
    Object.assign(bar, { shown: false, value: 100 })
  }

  async function askServer(reqId?: string) {
    const asked = poll
    const reply = await http
      .post<{ status?: string; message?: string }>('/common/getProgressMessage', { reqId }, { timeout: readTimeout })
      .catch(() => undefined)
    if (!reply || asked !== poll || !bar.shown) return
    const reported = reply.status === 'progress' ? wholeNumber(reply.message) : undefined
    const value = Math.max(reported ?? 0, bar.value)
    update({ value: value < creepLimit ? value + 2 : value })
  }
}

function wholeNumber(value: unknown): number | undefined {
  const number = Number.parseInt(String(value), 10)
  return Number.isNaN(number) ? undefined : number
}
