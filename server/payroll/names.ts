import type { RecordOf } from 'core/brxl/records'

export const nameOf = ({ id, name, attributes }: RecordOf<'employees'>) => attributes?.customFields.employeeName || name || String(id)
