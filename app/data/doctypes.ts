import type { Services } from 'app/services'
import type { BoundDoctypes, CompiledFolder, DoctypeArgs, VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { ExprContext, ExpressionService } from 'core/utils/vyx-expression/types'
import { loadCode } from './load-code'

/** What the app asks about folders. */
export interface DoctypeService {
  /** Loads the core with its folder definitions. It is large, so the login page does not wait for it. */
  load(): Promise<void>
  /** The library for one business, always with its present settings. Throws when that business was not loaded. */
  forBusiness(businessId: DoctypeArgs['businessId']): BusinessDoctypes
}

export type BusinessDoctypes = BoundDoctypes &
  BoundExpressions & {
    /** The compiled texts of a folder for `evaluateFields`. */
    compiledFolder(doctypeId: string, selTxn?: string): CompiledFolder
  }

/** `run({ row, doctypeId })({ expr })`: the business context is there already. */
export type BoundExpressions = {
  [Operation in keyof ExpressionService]: (context: ExprContext) => ReturnType<ExpressionService[Operation]>
}

interface Core {
  vyxDoctypes: VyxDoctypes
  bind(args: DoctypeArgs): BusinessDoctypes
}

const noSettings = Object.freeze({})

export function createDoctypeService({ config, vyxShell }: Services): DoctypeService {
  let loading: Promise<Core> | undefined
  let core: Core
  const bound = new Map<DoctypeArgs['businessId'], { args: DoctypeArgs; doctypes: BusinessDoctypes }>()

  return {
    async load() {
      loading ??= loadCode(loadCore(config.homeBusinessId))
      core = await loading.catch((failure) => {
        loading = undefined
        throw failure
      })
    },
    forBusiness(businessId) {
      const args = argsOf(businessId)
      const known = bound.get(businessId)
      if (known && isSame(known.args, args)) return known.doctypes
      const doctypes = core.bind(args)
      bound.set(businessId, { args, doctypes })
      return doctypes
    },
  }

  function argsOf(businessId: DoctypeArgs['businessId']): DoctypeArgs {
    const env = vyxShell.getEnv()
    const bsettings = vyxShell.getBusinessEnvData(businessId)?.bsettings
    if (!bsettings && businessId !== undefined) throw new Error('The settings of this business are not loaded.')
    const partnerEnv = businessId === undefined ? undefined : vyxShell.getPartnerEnv(businessId)
    return { businessId, env, partnerEnv, bsettings: bsettings ?? noSettings, shared: businessId !== env.businessId }
  }
}

async function loadCore(homeBusinessId?: number): Promise<Core> {
  const [{ bindDoctypes, compiledFolder, createDoctypes }, { createExpressionService }] = await Promise.all([
    import('core/lib/vyx-doctypes'),
    import('core/utils/vyx-expression'),
  ])
  const vyxDoctypes = createDoctypes({ homeBusinessId })
  const expressions = Object.entries(createExpressionService(vyxDoctypes))
  return {
    vyxDoctypes,
    bind: (args) => ({
      ...bindDoctypes(vyxDoctypes, args),
      ...(Object.fromEntries(
        expressions.map(([name, operation]) => [name, (context: ExprContext) => operation(context, args)]),
      ) as BoundExpressions),
      compiledFolder: compiledFolder(vyxDoctypes, args),
    }),
  }
}

function isSame(one: DoctypeArgs, other: DoctypeArgs): boolean {
  return one.bsettings === other.bsettings && one.env === other.env && one.partnerEnv === other.partnerEnv
}
