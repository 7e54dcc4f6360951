import type { Folder } from 'app/data/folder-service'
import { esiPolicies, esiRate } from 'core/brxl/extensions/esi-rates'

/** The percentages of a month: "1.75 % and 4.75 %". Nothing where the firm's texts give none. */
export function esiRates({ doctypes }: Folder, month: string, year: string): string | undefined {
  const texts = doctypes.getBsettings('resources', 'policy')
  const rates = esiPolicies.map((name) => esiRate(texts[name], month, year, doctypes.timezone))
  return rates.every((rate) => rate !== undefined) ? rates.map((rate) => `${rate} %`).join(' and ') : undefined
}
