import type { QueuedTxn } from './txn-queue'
import type { Row } from './vyx-rowset'

/** Everything that is announced to the whole app, with what it carries. */
export interface AppEvents {
  vyxRowsetInitialFetchStart: { name: string }
  vyxRowsetInitialized: RowsetPage
  vyxRowsetRefreshed: RowsetPage
  vyxRowsetRowsFetched: RowsetPage
  vyxRowsetFailed: { name: string; message: string; startIndex: number }
  vyxRowsetUpdated: RowsetChange
  vyxRowsetRowConfirmed: RowsetChange
  vyxTxnQueueProcessed: { txnQueue: unknown[]; rows: unknown[]; refused: unknown[] }
  /** The server has answered some changes of the queue. The lists follow right afterwards. */
  changesAnswered: { txnQueue: QueuedTxn[]; rows: (Row | null)[] }
  /** Changes of the queue were sent and no answer came: nobody knows whether they are stored. They wait to be sent again. */
  changesUnanswered: { txnQueue: QueuedTxn[] }
  vyxNetworkStatusChanged: unknown
  /** An answer of the server tells which version of the business's settings holds now. */
  settingsVersionTold: number
  /** A link has asked the running phone app for a page. */
  vyxDeepLinkReceived: Record<string, never>
  vyxPushNotificationReceived: Record<string, unknown>
  /** The keyboard covers the lower part of the screen, by so many pixels. */
  'vyxKeyboard:show': number
  'vyxKeyboard:hide': Record<string, never>
  /** A virtual list has built its rows: for the first time, again, or after a scroll. */
  'vscroll-init': ListView
  'vscroll-refresh': ListView
  'vscroll-scroll': ListView
  gridDataReady: { id: string }
  /** Asks the list of a rowset to go to one of its ends; without `force` only when it is there already. */
  scrollToEndPoints: { rowsetName: string; direction: 'top' | 'bottom'; force: boolean }
  /** The server no longer knows the session of somebody who was signed in. It has expired when only the app asked for it. */
  sessionEnded: { isExpired?: true }
}

interface RowsetPage {
  name: string
  startIndex: number
  endIndex: number
}

interface RowsetChange {
  name: string
  action: 'create' | 'update' | 'delete'
  pos?: 'start' | 'end'
  ident?: string
  data?: Record<string, unknown>
}

interface ListView {
  rowsetName: string
  scrollState?: unknown
  counterState?: unknown
}

/** The event bus. Listeners are called at once, in the order in which they came. */
export interface Events {
  broadcast<Name extends keyof AppEvents>(name: Name, payload: AppEvents[Name]): void
  /** Returns the function that stops listening. In a component use `useEvent`. */
  on<Name extends keyof AppEvents>(name: Name, listener: (payload: AppEvents[Name]) => void): () => void
}

export function createEvents(): Events {
  const listeners = new Map<string, Set<(payload: never) => void>>()

  return {
    broadcast(name, payload) {
      for (const listener of [...(listeners.get(name) ?? [])]) callSafely(() => listener(payload as never))
    },
    on(name, listener) {
      const heard = listeners.get(name) ?? new Set()
      listeners.set(name, heard.add(listener))
      return () => heard.delete(listener)
    },
  }
}

/** A failing listener is reported like any other error, and the others still hear the event. */
function callSafely(call: () => void) {
  try {
    call()
  } catch (error) {
    queueMicrotask(() => {
      throw error
    })
  }
}
