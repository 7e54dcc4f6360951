import type { Services } from 'app/services'
import type { DoctypeArgs } from 'core/lib/vyx-doctypes'
import type { BusinessDoctypes } from './business-doctypes'
import { loadCode } from './load-code'

/** What the app asks about folders. */
export interface DoctypeService {
  /** Loads the core with its folder definitions. It is large, so the login page does not wait for it. */
  load(): Promise<void>
  /** The library for one business, always with its present settings. Throws when that business was not loaded. */
  forBusiness(businessId: DoctypeArgs['businessId']): BusinessDoctypes
}

type Bind = (args: DoctypeArgs) => BusinessDoctypes

const noSettings = Object.freeze({})

export function createDoctypeService({ config, vyxShell }: Services): DoctypeService {
  let loading: Promise<Bind> | undefined
  let bind: Bind
  const bound = new Map<DoctypeArgs['businessId'], { args: DoctypeArgs; doctypes: BusinessDoctypes }>()

  return {
    async load() {
      loading ??= loadCode(() => import('./business-doctypes')).then(({ createBusinessDoctypes }) =>
        createBusinessDoctypes({ homeBusinessId: config.homeBusinessId }),
      )
      bind = await loading.catch((failure) => {
        loading = undefined
        throw failure
      })
    },
    forBusiness(businessId) {
      const args = argsOf(businessId)
      const known = bound.get(businessId)
      if (known && isSame(known.args, args)) return known.doctypes
      const doctypes = bind(args)
      bound.set(businessId, { args, doctypes })
      return doctypes
    },
  }

  function argsOf(businessId: DoctypeArgs['businessId']): DoctypeArgs {
    const env = vyxShell.getEnv()
    const bsettings = vyxShell.getBusinessEnvData(businessId)?.bsettings
    if (!bsettings && businessId !== undefined) throw new Error('The settings of this business are not loaded.')
    const partnerEnv = businessId === undefined ? undefined : vyxShell.getPartnerEnv(businessId)
    const shared = businessId !== env.businessId
    const usettings = shared ? undefined : vyxShell.getUsettings()
    return { businessId, env, partnerEnv, bsettings: bsettings ?? noSettings, usettings, shared }
  }
}

function isSame(one: DoctypeArgs, other: DoctypeArgs): boolean {
  return (['bsettings', 'env', 'partnerEnv', 'usettings'] as const).every((part) => one[part] === other[part])
}
