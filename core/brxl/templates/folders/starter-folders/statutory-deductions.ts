/** How provident fund and state insurance are deducted, as customers and contracts state it. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { number, toggle } from './starter-folder'

/** `ceiling` goes to the two amounts up to which a salary counts. */
export function statutoryDeductions(esiPercentageLabel: string, ceiling?: FieldDef): FieldDef[] {
  return [
    toggle('pfDeduct', 'Deduct Pf', { defaults: true }),
    toggle('pfPolicy', 'Calculate PF on restricted Basic Salary', { defaults: false, visibleExpr: 'pfDeduct == true' }),
    number('pfPercentage', 'PF Percentage', { defaults: 12, visibleExpr: 'pfDeduct == true', readonlyExpr: 'true' }),
    number('pfAmount', 'PF Ceiling Basic Salary', { ...ceiling, visibleExpr: 'pfDeduct == true and pfPolicy == true' }),
    toggle('esiDeduct', 'Deduct ESI', { defaults: true }),
    toggle('esiExceed', 'Deduct ESI for more than 21,000 of Salary', { defaults: false, visibleExpr: 'esiDeduct == true' }),
    number('esiEmpPercentage', esiPercentageLabel, { defaults: 4.75, visibleExpr: 'esiDeduct == true' }),
    toggle('esiPolicy', 'Deduct ESI on Ceiling Amount (in case of Salary more than 21,000)', {
      defaults: false,
      visibleExpr: 'esiDeduct == true and esiExceed == true',
    }),
    number('esiAmount', 'ESI Ceiling Basic Salary', {
      ...ceiling,
      visibleExpr: 'esiDeduct == true and esiExceed == true and esiPolicy == true',
    }),
  ]
}
