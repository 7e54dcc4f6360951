/** Reads markup into elements and texts. It takes what administrators write in rows and headers, not every page of the web. */
import { TemplateError } from './template-error'
import { lineAt } from './template-source'

/** A run of characters, cut into fixed parts and bindings. */
type Words = ({ fixed: string } | { binding: string; line: number })[]

export interface Attribute {
  name: string
  /** Missing for a name without a value. */
  words?: Words
  /** The value as written. */
  text: string
  line: number
}

export interface Element {
  name: string
  attributes: Attribute[]
  children: MarkupNode[]
  line: number
}

export type MarkupNode = Element | { words: Words }

/** These never have content and are not closed. */
export const emptyElements = new Set('area base br col embed hr img input link meta source track wbr'.split(' '))

const opening = /<([a-zA-Z][\w:-]*)/y
const closing = /<\/([a-zA-Z][\w:-]*)\s*>/y
const comment = /<!--[\s\S]*?-->|<![^>]*>/y
const attributeName = /\s*([^\s=>/"'<]+)\s*/y
const bareValue = /[^\s>"'<]+/y

export function readMarkup(markup: string): MarkupNode[] {
  let at = 0
  const line = (position = at) => lineAt(markup, position)
  const top: Element = { name: '', attributes: [], children: [], line: 1 }
  const open = [top]

  const take = (pattern: RegExp): RegExpExecArray | null => {
    pattern.lastIndex = at
    const match = pattern.exec(markup)
    if (match) at = pattern.lastIndex
    return match
  }

  while (at < markup.length) {
    if (take(comment)) continue
    const start = at
    const closed = take(closing)
    const opened = closed ? null : take(opening)
    const parent = open[open.length - 1]
    if (closed) {
      const name = closed[1].toLowerCase()
      if (parent === top || !open.some((element) => element.name === name))
        throw new TemplateError(`</${name}> closes nothing.`, line(start))
      if (parent.name !== name) throw new TemplateError(`<${parent.name}> is not closed.`, parent.line)
      open.pop()
    } else if (opened) {
      const element: Element = { name: opened[1].toLowerCase(), attributes: [], children: [], line: line(start) }
      if (element.name === 'script') throw new TemplateError('<script> is not available in these texts.', element.line)
      const ended = readAttributes(element)
      parent.children.push(element)
      if (!ended && !emptyElements.has(element.name)) open.push(element)
    } else {
      parent.children.push({ words: readWords((position) => position > start && /<[a-zA-Z/!]/.test(markup.slice(position, position + 2))) })
    }
  }
  const unclosed = open[open.length - 1]
  if (unclosed !== top) throw new TemplateError(`<${unclosed.name}> is not closed.`, unclosed.line)
  return top.children

  /** True for an element that ends in its own tag: <br/>. */
  function readAttributes(element: Element): boolean {
    for (;;) {
      if (take(/\s*\/>/y)) return true
      if (take(/\s*>/y)) return false
      const start = at
      const name = take(attributeName)
      if (!name) throw new TemplateError(`The tag <${element.name} has no end.`, element.line)
      const words = take(/=\s*/y) ? readValue(element) : undefined
      const text = words ? words.map((word) => ('fixed' in word ? word.fixed : `{{${word.binding}}}`)).join('') : ''
      element.attributes.push({ name: name[1], words, text, line: line(start) })
    }
  }

  function readValue(element: Element): Words {
    const quote = take(/["']/y)?.[0]
    if (!quote) {
      if (markup.startsWith('{{', at)) return readWords((position) => /[\s>]/.test(markup[position]))
      const bare = take(bareValue)
      return bare ? [{ fixed: bare[0] }] : []
    }
    const words = readWords((position) => markup[position] === quote)
    if (markup[at] !== quote)
      throw new TemplateError(`A value in the tag <${element.name}> is not closed with its quotation mark.`, element.line)
    at++
    return words
  }

  /** Up to the first place outside a binding at which `ends` holds. */
  function readWords(ends: (position: number) => boolean): Words {
    const words: Words = []
    let start = at
    const addFixed = () => {
      if (at > start) words.push({ fixed: markup.slice(start, at) })
    }
    while (at < markup.length && !ends(at)) {
      if (!markup.startsWith('{{', at)) {
        at++
        continue
      }
      addFixed()
      const end = markup.indexOf('}}', at)
      if (end < 0) throw new TemplateError('The tag {{ is never closed.', line())
      words.push({ binding: markup.slice(at + 2, end), line: line() })
      at = end + 2
      start = at
    }
    addFixed()
    return words
  }
}
