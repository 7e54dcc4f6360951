export interface BarcodeScanner {
  /** In browsers codes are typed. */
  readonly isThere: boolean
  /** `prompt` stands on the scanner's screen. Rejects when the person goes back. */
  scan(prompt: string): Promise<{ text?: string }>
}

export const phoneScanner: BarcodeScanner = { isThere: true, scan }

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
