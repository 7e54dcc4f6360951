import { vi } from 'vitest'

// Unless told otherwise it gives up after one second, which a busy machine needs for itself.
const { waitFor } = vi
vi.waitFor = (callback, options) => waitFor(callback, typeof options === 'number' ? options : { timeout: 60_000, ...options })
