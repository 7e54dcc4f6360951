import type { RecordOf } from 'core/brxl/records'
import { personName } from 'core/utils/vyx-utility/record-values'

export const nameOf = (employee: RecordOf<'employees'>) => personName(employee) || String(employee.id)
