export interface BarcodeScanner {
  readonly isThere: boolean
  /** `prompt` stands on the scanner's screen. Without a text nothing was scanned. */
  scan(prompt: string): Promise<{ text?: string }>
}

/** Browsers have none: codes are typed there. */
export const createBarcodeScanner = (): BarcodeScanner => ({ isThere: false, scan: async () => ({}) })
