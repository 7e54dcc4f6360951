import type { Answer } from './http'

export interface UploadOptions {
  /** Gets the part that has been sent, from 0 to 1. */
  onProgress?(share: number): void
  signal?: AbortSignal
  /** Milliseconds without any progress until the upload is given up. */
  patience?: number
}

/** Posts files. The browser's `fetch` does not tell how far an upload is. Rejects when no answer comes. */
export function sendForm(address: string, form: FormData, headers: Record<string, string>, options: UploadOptions = {}): Promise<Answer> {
  const { onProgress, patience, signal } = options
  const request = new XMLHttpRequest()
  let timer: ReturnType<typeof setTimeout>
  const waitOn = () => {
    clearTimeout(timer)
    if (patience !== undefined) timer = setTimeout(() => request.abort(), patience)
  }
  return new Promise<Answer>((resolve, reject) => {
    request.open('POST', address)
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    request.upload.onprogress = ({ loaded, total }) => {
      waitOn()
      onProgress?.(total ? loaded / total : 0)
    }
    request.onload = () => {
      const { status, responseText: text } = request
      resolve({ reply: { ok: status >= 200 && status < 300, status, headers: { get: (name) => request.getResponseHeader(name) } }, text })
    }
    request.onerror = request.onabort = reject
    request.onloadend = () => clearTimeout(timer)
    signal?.addEventListener('abort', () => request.abort(), { once: true })
    if (signal?.aborted) return reject()
    request.send(form)
    waitOn()
  })
}
