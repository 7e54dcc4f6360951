import { Refusal } from 'server/refusal'

/** Whoever chooses another time meanwhile has closed the connection. The work of a chart is many short steps: before each it asks here. */
export function checkWaiting(asker: AbortSignal) {
  if (asker.aborted) throw new Refusal(422, 'This report was stopped.')
}
