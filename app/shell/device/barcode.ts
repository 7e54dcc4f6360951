export interface BarcodeScanner {
  readonly isThere: boolean
  /** `prompt` stands on the scanner's screen. Rejects when the person goes back. */
  scan(prompt: string): Promise<{ text?: string }>
}

/** Only the phone app has one: in browsers codes are typed. */
export function createBarcodeScanner(isPhoneApp: boolean): BarcodeScanner {
  return { isThere: isPhoneApp, scan: isPhoneApp ? scan : async () => ({}) }
}

async function scan(prompt: string) {
  const { CapacitorBarcodeScanner, ...choices } = await import('@capacitor/barcode-scanner')
  const { ScanResult: text } = await CapacitorBarcodeScanner.scanBarcode({
    hint: choices.CapacitorBarcodeScannerTypeHint.ALL,
    scanInstructions: prompt,
    cameraDirection: choices.CapacitorBarcodeScannerCameraDirection.BACK,
    scanOrientation: choices.CapacitorBarcodeScannerScanOrientation.PORTRAIT,
  })
  return { text }
}
