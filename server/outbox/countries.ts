import { idOf } from 'core/utils/vyx-utility/record-values'
import { Refusal } from 'server/refusal'

/** Countries whose mobile numbers can sign up. The ids are those that records hold. */
export const mobileCountries = [
  { id: 52, countryId: 52, countryName: 'Canada', dialCode: '1', regionCode: 'CA' },
  { id: 116, countryId: 116, countryName: 'India', dialCode: '91', regionCode: 'IN' },
  { id: 244, countryId: 244, countryName: 'United States', dialCode: '1', regionCode: 'US' },
]

export const india = 116

export const countryOf = (id: unknown) => mobileCountries.find((country) => country.id === Number(id || india))

/** The id of a country as clients send it: the id or the row, nothing for India. */
export function countryIdIn(value: unknown): number {
  const country = countryOf(idOf(value))
  if (!country) throw new Refusal(422, 'Mobile numbers of this country cannot be used yet.')
  return country.id
}

/** The digits of a mobile number as accounts hold them, without the country's code: "+91 98000 00000" is "9800000000". */
export function plainNumber(mobile: unknown, countryId: unknown = india): string {
  const text = String(mobile ?? '').trim()
  const digits = text.replace(/\D/g, '')
  const dialCode = countryOf(countryId)?.dialCode ?? ''
  const international = text.startsWith('+') || (digits.length > 10 && digits.startsWith(dialCode))
  return international && digits.startsWith(dialCode) ? digits.slice(dialCode.length) : digits.replace(/^0+(?=\d{10}$)/, '')
}
