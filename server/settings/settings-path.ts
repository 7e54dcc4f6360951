import { vyxUtility } from 'core/utils/vyx-utility'
import { Refusal } from 'server/refusal'

/** What every object has by itself cannot be the name of a setting. */
const isUnsafe = (step: string) => step === '' || step === 'prototype' || step in {}

/** `folders.folder[7].visits` and `folders.folder.7.visits` name the same place. */
export function settingsPath(text: string): string[] {
  const steps = vyxUtility.getPathTokens(text)
  const name = steps.at(-1)
  if (name && isUnsafe(name)) throw new Refusal(422, `"${name}" has a meaning of its own. Choose another name.`)
  if (text.length > 500 || steps.some(isUnsafe)) throw new Refusal(400, `"${text.slice(0, 100)}" is no setting.`)
  return steps
}
