import { shallowRef } from 'vue'

/** Whether the machine is connected, and how. Who reads it while drawing is drawn again when it changes. */
export interface Connection {
  isOnline(): boolean
  /** Name of the connection: "WIFI", "CELL_2G", "NONE" ... Absent where the machine does not tell. */
  connectionType(): string | undefined
  /** Begins to listen; `changed` is called after each change. */
  followConnection(changed: () => void): Promise<void>
}

interface BrowserConnection {
  type?: string
  effectiveType?: string
}

interface Status {
  connected: boolean
  connectionType: string
}

export function createConnection(isPhoneApp: boolean): Connection {
  /** What the shell of a phone says: its web view may claim a connection that is gone. */
  const told = shallowRef<Status>()
  const inBrowser = () => globalThis.navigator?.onLine !== false
  const isConnected = shallowRef(inBrowser())
  const isOnline = () => told.value?.connected ?? (isConnected.value && inBrowser())

  return {
    isOnline,
    connectionType() {
      if (!isOnline()) return 'NONE'
      const { type, effectiveType } = (globalThis.navigator as { connection?: BrowserConnection } | undefined)?.connection ?? {}
      return names[type ?? ''] ?? names[effectiveType ?? ''] ?? names[told.value?.connectionType ?? '']
    },
    async followConnection(changed) {
      const ask = () => {
        isConnected.value = inBrowser()
        changed()
      }
      if (!isPhoneApp) for (const event of ['online', 'offline']) addEventListener(event, ask)
      else {
        const { Network } = await import('@capacitor/network')
        await Network.addListener('networkStatusChange', (status) => {
          told.value = status
          changed()
        })
        told.value = await Network.getStatus()
      }
    },
  }
}

const names: Record<string, string> = {
  none: 'NONE',
  wifi: 'WIFI',
  ethernet: 'ETHERNET',
  'slow-2g': 'CELL_2G',
  '2g': 'CELL_2G',
  '3g': 'CELL_3G',
  '4g': 'CELL_4G',
}
