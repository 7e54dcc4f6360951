import { readFileSync, writeFileSync } from 'node:fs'
import { fail } from '../project.mjs'

/** Puts each text of a file in the place of another. Stops when a new version of Capacitor writes the file in another way. */
export function change(file, changes) {
  let text = readFileSync(file, 'utf8')
  for (const [old, wanted] of changes) {
    const changed = text.replace(old, wanted)
    if (changed === text) fail(`There is no ${old} in ${file}. "npm run phone" does not know this version of Capacitor.`)
    text = changed
  }
  writeFileSync(file, text)
}

/** Lines of a file, each as far to the right as its surroundings. */
export const lines = (indent, texts) => texts.map((text) => `${indent}${text}\n`).join('')

export const escaped = (text) => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)
