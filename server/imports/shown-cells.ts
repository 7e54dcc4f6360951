/**
 * Spreadsheets keep "00417" as the number 417, "8.33%" as 0.0833, and the error of a formula as a kind of its own, which the reader
 * takes for an empty cell. This writes into such cells what people see in them.
 */
import { unzipSync, zipSync } from 'fflate'

/** The text that a format makes of a number. */
type Look = (value: number) => string

const stylesFile = 'xl/styles.xml'
const percentFormats = ['9', '10']

/** `sheets` are the files of the workbook's sheets, by their names. */
export function withShownCells(content: Uint8Array, sheets: Record<string, Uint8Array>): Uint8Array {
  const looks = looksIn(textOf(unzipSync(content, { filter: ({ name }) => name === stylesFile })[stylesFile]))
  const changed = Object.entries(sheets).flatMap(([name, file]) => {
    const before = textOf(file)
    const after = looks.size || before.includes('t="e"') ? before.replace(filledCell, (...parts) => shownCell(parts, looks)) : before
    return after === before ? [] : [[name, Buffer.from(after, 'latin1')] as const]
  })
  if (!changed.length) return content
  return zipSync({ ...unzipSync(content, { filter: isRead }), ...Object.fromEntries(changed) }, { level: 0 })
}

/** Pictures and their like are never unpacked. */
export const isRead = ({ name }: { name: string }) => /\.xml(\.rels)?$/.test(name)

/** Each byte is a sign, so that what is not touched stays as it is. */
export const textOf = (file: Uint8Array = new Uint8Array()) => Buffer.from(file.buffer, file.byteOffset, file.length).toString('latin1')

const filledCell = /<((?:\w+:)?)c\s([^<>]*[^<>/])>((?:(?!<\/\1c>).)*?<\1v>([^<]*)<\/\1v>)<\/\1c>/gs

function shownCell([whole, prefix, attributes, , value]: string[], looks: Map<string, Look>): string {
  const type = attributeOf(attributes, 't') ?? 'n'
  const look = type === 'n' ? looks.get(attributeOf(attributes, 's') ?? '') : undefined
  if (!look && type !== 'e') return whole
  const others = attributes.replace(/(^|\s)t="[^"]*"/, '')
  return `<${prefix}c ${others} t="str"><${prefix}v>${look ? look(Number(value)) : value}</${prefix}v></${prefix}c>`
}

const attributeOf = (attributes: string, name: string) => new RegExp(`(?:^|\\s)${name}="([^"]*)"`).exec(attributes)?.[1]

/** By the number that cells have for their style. */
function looksIn(styles: string): Map<string, Look> {
  const formats = new Map<string | undefined, string>()
  for (const [, attributes] of styles.matchAll(/<(?:\w+:)?numFmt\s([^<>]*)>/g))
    formats.set(attributeOf(attributes, 'numFmtId'), attributeOf(attributes, 'formatCode') ?? '')
  const [cellStyles = ''] = /<(?:\w+:)?cellXfs[\s>].*?<\/(?:\w+:)?cellXfs>/s.exec(styles) ?? []
  const looks = new Map<string, Look>()
  for (const [at, [, attributes]] of [...cellStyles.matchAll(/<(?:\w+:)?xf\s([^<>]*)>/g)].entries()) {
    const id = attributeOf(attributes, 'numFmtId')
    const look = percentFormats.includes(id ?? '') ? percent : lookOf(formats.get(id) ?? '')
    if (look) looks.set(String(at), look)
  }
  return looks
}

function lookOf(format: string): Look | undefined {
  if (/^[#0,.]+%/.test(format)) return percent
  // "0000 0000 0000" groups the digits of a long number. People know it without the blanks as well.
  const digits = /^0[0\\ -]*0(?=;|$)/.exec(format)?.[0].replace(/[^0]/g, '').length
  return digits ? (value) => (Number.isInteger(value) && value >= 0 ? String(value).padStart(digits, '0') : String(value)) : undefined
}

const percent: Look = (value) => `${Number((value * 100).toPrecision(12))}%`
