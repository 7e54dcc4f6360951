import type { QueryFn } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'

/** A query whose answer is always the same, in a copy that its caller may change. */
export function answering<Answer>(answer: Answer): QueryFn<Answer> {
  return () => () => vyxUtility.clone(answer)
}
