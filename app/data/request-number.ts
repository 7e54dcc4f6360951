let lastTime = 0

/** The time in milliseconds, never the same one twice. */
export function uniqueTime(): number {
  lastTime = Math.max(Date.now(), lastTime + 1)
  return lastTime
}

/**
 * By this number the server knows a request again that is sent twice. Two tabs or phones of one person may save in the same
 * millisecond, so three random digits follow.
 */
export const newReqId = () => uniqueTime() * 1000 + Math.floor(Math.random() * 1000)
