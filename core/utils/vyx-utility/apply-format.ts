/** Values written by a printf format, such as "%.2f" or "Rs %d". */

interface Conversion {
  flags: string
  width: number
  precision: number | undefined
  kind: string
}

/**
 * The last alternative catches a `%` that begins no known conversion, so that it is refused
 * instead of being written as it stands.
 */
const conversion = /%(?:%|([-+ 0]*)(\d{0,3})(?:\.(\d{0,2}))?([dfs]))|%/g

/** Without a value or a format, and for a value that is no number where one is written, the value comes back unchanged. */
export function applyFormat<Value>(format: string | null | undefined, value: Value): Value | string {
  if (value === null || value === undefined || typeof format !== 'string' || format.trim() === '') return value
  const pattern = format.replace(/\d(?=d)/, '') // "%2d" is written as "%d"
  let written = 0
  let unwritable = false
  const text = pattern.replace(conversion, (found, flags = '', width = '', precision: string | undefined, kind?: string) => {
    if (found === '%%') return '%'
    // There is one value, so a second conversion, as in "%d-%d", is an error too.
    if (!kind || written++ > 0) throw new Error(`Unknown format: ${format}`)
    const digits = precision === undefined ? undefined : Number(precision)
    const part = writeValue({ flags, width: Number(width), precision: digits, kind }, value)
    unwritable = part === undefined
    return part ?? ''
  })
  // The text around the conversion is dropped as well: "Rs %d" with "abc" gives "abc".
  return unwritable ? value : text
}

function writeValue(form: Conversion, value: unknown): string | undefined {
  // Without a precision, `slice` keeps the whole text; "%.3s" cuts "abcdef" to "abc".
  if (form.kind === 's') return pad(String(value).slice(0, form.precision), '', form)
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value
  if (typeof number !== 'number' || !Number.isFinite(number)) return undefined
  const digits = writeDigits(form, Math.abs(number))
  // Looks at the rounded digits, so -0.001 with "%.2f" is "0.00" without a minus.
  const negative = number < 0 && Number(digits) !== 0
  const plus = /[+ ]/.exec(form.flags)?.[0] ?? ''
  return pad(digits, negative ? '-' : plus, form)
}

function writeDigits({ kind, precision }: Conversion, size: number): string {
  if (kind === 'd') return String(Math.trunc(size))
  return precision === undefined ? String(size) : size.toFixed(precision)
}

function pad(text: string, sign: string, { flags, width, kind }: Conversion): string {
  if (flags.includes('-')) return (sign + text).padEnd(width)
  // Zeros go between sign and digits: "%06.1f" writes -2.5 as "-002.5". A `-` flag has already won
  // over `0`.
  if (flags.includes('0') && kind !== 's') return sign + text.padStart(width - sign.length, '0')
  return (sign + text).padStart(width)
}
