import type { RecordOf } from 'core/brxl/records'
import { valuesOf } from 'core/utils/vyx-utility/record-values'

export const nameOf = (employee: RecordOf<'employees'>) => valuesOf(employee).employeeName || employee.name || String(employee.id)
