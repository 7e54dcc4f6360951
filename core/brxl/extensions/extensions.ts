import { vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { RuntimeTable } from 'expressions/compile/js/transpiled-fn'
import { bpolicy } from './bpolicy'

/** The namespaces through which expressions reach larger libraries: `utils.getDiffYear(...)`. */
export const extensions: RuntimeTable = {
  utils: vyxUtility,
  payrollUtils: vyxPayrollEngine,
  bpolicy,
}
