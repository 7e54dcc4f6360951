/** What texts read of the caller and his firm: `env.employee.groups`, `env.business.state`. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { frozen } from 'core/utils/vyx-utility/frozen'
import type { DoctypeArgs } from 'core/utils/vyx-utility/records'
import type { DoctypeLibrary } from 'expressions/run/doctype-library'
import { esiRate } from './esi-rates'

type Row = Record<string, unknown>

/** The caller as texts see him: a frozen copy for all records, so that no text can change the user or the settings of the business. */
export function environments(vyxDoctypes: DoctypeLibrary): (args: DoctypeArgs) => Row | undefined {
  const made = new WeakMap<DoctypeArgs, Row | undefined>()
  return (args) => {
    if (!made.has(args)) made.set(args, environmentOf(vyxDoctypes, args))
    return made.get(args)
  }
}

function environmentOf(vyxDoctypes: DoctypeLibrary, args: DoctypeArgs): Row | undefined {
  if (!args.env) return undefined
  let business: unknown
  let employerEsiRate: number | undefined
  return Object.freeze({
    employee: frozen({ ...copyOf(args.env), id: args.env.employeeId }),
    partner: frozen(copyOf(args.partnerEnv ?? {})),
    // Few texts read the profile, and it can be long.
    get business() {
      return (business ??= frozen(vyxUtility.clone(vyxDoctypes.getBsettings(args)('resources', 'profile').profile)))
    },
    /** What the firm as an employer pays for state insurance in this month, in percent of the wages. */
    get employerEsiRate() {
      return (employerEsiRate ??= currentRate(vyxDoctypes.getBsettings(args)('resources', 'policy').esiEmployerPercentage, args.env))
    },
  })
}

function currentRate(policy: unknown, { timezone }: { timezone?: string } = {}): number | undefined {
  const today = vyxUtility.translateDateToBusinessTimezone(new Date(), timezone)
  return esiRate(policy, today.getMonth() + 1, today.getFullYear(), timezone)
}

/** Texts ask everybody whether his groups contain one. */
function copyOf(person: { groups?: string[] | null }): Row {
  return { ...vyxUtility.clone(person), groups: [...(person.groups ?? [])] }
}
