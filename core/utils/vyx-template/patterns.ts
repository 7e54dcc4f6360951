/** Patterns of stored texts. What they may hold is limited, so that no text can keep a machine busy with one search. */
import { LimitError, limits } from './run'
import { TemplateError } from './template-error'

export const longestSearchedText = 1000
/** A fixed repeat up to this many times costs no more than writing it out. */
const shortRepeat = 10

export class Pattern {
  constructor(
    readonly regexp: RegExp,
    private readonly repeats: number,
    private readonly branches: number,
  ) {}

  /** How many steps a search through `text` may take at worst. */
  cost(text: string): number {
    if (text.length > longestSearchedText) {
      throw new LimitError(`A pattern can search texts of up to ${longestSearchedText} characters.`)
    }
    const choices = this.branches > 1 ? this.branches * 16 : 1 // going back to a choice costs more than reading on
    return Math.ceil(((text.length + 1) ** (this.repeats + 1) * choices) / 32)
  }
}

export function readPattern(source: string, flags = ''): Pattern {
  if (!/^[gim]*$/.test(flags)) throw new TemplateError(`A pattern can only be followed by the letters g, i and m, not by “${flags}”.`)
  let repeats = 0
  let branches = 1
  let at = 0
  let afterGroup = false
  const choices: number[] = [1]
  while (at < source.length) {
    const character = source[at]
    const repeat = /^(?:[*+?]|\{\d+(?:,\d*)?\})\??/.exec(source.slice(at, at + 20))?.[0]
    if (repeat) {
      if (afterGroup) throw new TemplateError('A pattern cannot repeat a group in round brackets.')
      if (variesInLength(repeat)) repeats++
      at += repeat.length
      continue
    }
    afterGroup = character === ')'
    if (character === '\\') {
      if (/[1-9k]/.test(source[at + 1] ?? '')) throw new TemplateError('A pattern cannot refer back to one of its groups.')
      at += 2
    } else if (character === '[') {
      at = endOfClass(source, at)
    } else {
      if (character === '(') choices.push(1)
      if (character === '|') choices[choices.length - 1]++
      if (character === ')') branches *= choices.pop() ?? 1
      at += character === '(' ? (/^\((?:\?(?:[:=!]|<[=!]|<\w+>))?/.exec(source.slice(at))?.[0].length ?? 1) : 1
    }
  }
  if (repeats > 2) throw new TemplateError('A pattern can hold at most two repeats such as * or +.')
  return new Pattern(compiled(source, flags), repeats, branches * (choices[0] ?? 1))
}

function variesInLength(repeat: string): boolean {
  const count = /^\{(\d+)\}/.exec(repeat)
  return !count || Number(count[1]) > shortRepeat
}

function endOfClass(source: string, start: number): number {
  let at = start + 1
  while (at < source.length && source[at] !== ']') at += source[at] === '\\' ? 2 : 1
  return at + 1
}

function compiled(source: string, flags: string): RegExp {
  try {
    return new RegExp(source, flags)
  } catch {
    throw new TemplateError(`The pattern ${source} cannot be read.`)
  }
}

/** `$&` and its like insert parts of the searched text, so the result can grow far beyond its parts. */
function longestReplacement(text: string, replacement: string, everywhere: boolean): number {
  const insertions = replacement.split('$').length - 1
  return text.length + (replacement.length + insertions * text.length) * (everywhere ? text.length + 1 : 1)
}

export function assertReplacementFits(text: string, replacement: string, everywhere: boolean): void {
  if (longestReplacement(text, replacement, everywhere) > limits.text) throw new LimitError('This text makes a value that is too long.')
}
