import { vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { RuntimeTable } from 'expressions/compile/js/transpiled-fn'
import { bpolicy } from './bpolicy'

const { clone } = vyxUtility

/** The namespaces through which expressions reach larger libraries: `utils.getDiffYear(...)`. */
export const extensions: RuntimeTable = {
  utils: {
    ...vyxUtility,
    /** The record follows the written arguments. As the destination it would be emptied. */
    clone: (source: unknown, ...others: unknown[]) => clone(source, others.length > 1 ? others[0] : undefined),
  },
  payrollUtils: vyxPayrollEngine,
  bpolicy,
}
