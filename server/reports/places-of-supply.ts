/** The numbers that the tax authority gives to states, with its own spelling where that differs from ours. */
const places: Record<string, string> = {
  'Andaman and Nicobar Islands': '35-Andaman & Nicobar Islands',
  'Andhra Pradesh': '37',
  'Arunachal Pradesh': '12',
  Assam: '18',
  Bihar: '10',
  Chandigarh: '04',
  Chhattisgarh: '22',
  'Dadra and Nagar Haveli': '26-Dadra & Nagar Haveli & Daman & Diu',
  'Daman and Diu': '26-Dadra & Nagar Haveli & Daman & Diu',
  Delhi: '07',
  Goa: '30',
  Gujarat: '24',
  Haryana: '06',
  'Himachal Pradesh': '02',
  'Jammu and Kashmir': '01-Jammu & Kashmir',
  Jharkhand: '20',
  Karnataka: '29',
  Kerala: '32',
  Lakshadweep: '31',
  'Madhya Pradesh': '23',
  Maharashtra: '27',
  Manipur: '14',
  Meghalaya: '17',
  Mizoram: '15',
  Nagaland: '13',
  Odisha: '21',
  Punducherry: '34-Puducherry',
  Punjab: '03',
  Rajasthan: '08',
  Sikkim: '11',
  'Tamil Nadu': '33',
  Telangana: '36',
  Tripura: '16',
  'Uttar Pradesh': '09',
  Uttarakhand: '05',
  'West Bengal': '19',
}

/** "27-Maharashtra". A place that the authority does not know stays as it was entered. */
export function placeOfSupply(state: string): string {
  const place = Object.hasOwn(places, state) ? places[state] : ''
  if (!place) return state
  return place.includes('-') ? place : `${place}-${state}`
}
