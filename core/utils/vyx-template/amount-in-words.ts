/** Amounts in words, counted in crores and lakhs. */

const outOfRange = 'NUMBER OUT OF RANGE!'
/**
 * The crore count stays at 99 or less up to here, which is as far as `belowHundred` can reach.
 */
const largest = 999_999_999

/**
 * The leading space makes entry 0 an empty word, so that a number is its own index. `tens` starts
 * with two spaces for the same reason.
 */
const small = (
  ' ONE TWO THREE FOUR FIVE SIX SEVEN EIGHT NINE TEN ELEVEN TWELVE THIRTEEN FOURTEEN FIFTEEN SIXTEEN SEVENTEEN EIGHTEEN ' + 'NINETEEN'
).split(' ')
const tens = '  TWENTY THIRTY FORTY FIFTY SIXTY SEVENTY EIGHTY NINETY'.split(' ')

const groups = [
  { size: 10_000_000, name: 'CRORE' },
  { size: 100_000, name: 'LAKH' },
  { size: 1000, name: 'THOUSAND' },
  { size: 100, name: 'HUNDRED' },
]

/** 1234.56 gives "ONE THOUSAND TWO HUNDRED THIRTY FOUR RUPEES AND FIFTY SIX PAISE ONLY". */
export function amountInWords(amount: number): string {
  if (amount < 0 || Math.trunc(amount) > largest) return `${outOfRange} RUPEES ONLY`
  const hundredths = Math.round((amount % 1) * 100)
  // Paise that round up to 100 are carried over: 1.999 has 100 hundredths, which gives 2 rupees
  // and no paise.
  const rupees = Math.trunc(amount) + (hundredths === 100 ? 1 : 0)
  const paise = hundredths % 100
  return `${numberInWords(rupees)} RUPEES${paise > 0 ? ` AND ${numberInWords(paise)} PAISE` : ''} ONLY`
}

function numberInWords(number: number): string {
  // The carry can lift 999999999.999 past the limit after `amountInWords` has tested the amount,
  // so the limit is tested here again.
  if (number > largest) return outOfRange
  const words: string[] = []
  let rest = number
  for (const { size, name } of groups) {
    const count = Math.floor(rest / size)
    if (count > 0) words.push(belowHundred(count), name)
    rest %= size
  }
  if (rest > 0) words.push(belowHundred(rest))
  return words.join(' ') || 'ZERO'
}

function belowHundred(number: number): string {
  if (number < 20) return small[number]
  const ones = number % 10
  return ones > 0 ? `${tens[Math.floor(number / 10)]} ${small[ones]}` : tens[Math.floor(number / 10)]
}
