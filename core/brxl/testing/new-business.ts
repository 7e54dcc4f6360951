/** A business that has just been made, with both modules on. Its settings are frozen to the bottom. */
import { createDoctypes, type DoctypeArgs, type ModuleChoice, newBusiness, type UserEnv } from 'core/lib/vyx-doctypes'
import { frozen } from 'core/utils/vyx-utility/frozen'

export const businessId = 42

/** The user is an administrator unless told otherwise. */
export function newBusinessArgs(
  env: UserEnv = { employeeId: 5, userId: 5, groups: ['admin', 'team'], timezone: '+05:30' },
  modules: ModuleChoice = { erp: true, fieldAutomation: true },
): DoctypeArgs {
  const { settings } = newBusiness(createDoctypes(), { businessId })({ name: 'North Gate', modules, untilYear: 2027 })
  return { businessId, env, bsettings: frozen(settings) }
}
