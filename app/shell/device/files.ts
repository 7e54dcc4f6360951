export interface DeviceFiles {
  /** Saves or opens what lies at an address, or what the app has made. */
  open(content: string | Blob, name: string): Promise<void>
  /** Takes away what a phone had to keep to open it. */
  forget?(): Promise<void>
}

/** A browser saves the file where the person wants it. */
export const browserFiles: DeviceFiles = {
  async open(content, name) {
    const address = typeof content === 'string' ? content : URL.createObjectURL(content)
    const link = Object.assign(document.createElement('a'), { href: address, download: name })
    document.body.append(link)
    link.click()
    link.remove()
    // The download has begun by then.
    if (typeof content !== 'string') setTimeout(() => URL.revokeObjectURL(address), 60_000)
  },
}
