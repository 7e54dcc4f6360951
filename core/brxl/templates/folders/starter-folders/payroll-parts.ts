/** What the payroll folders share: figures, months, the heads of a salary, and how these print. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { bold, businessHeading, heading, type Pair, pairs, printPage, rule, together, value } from './print-layout'
import { inFiltersAndReports, number, select } from './starter-folder'

/** A number that starts at 0 unless `keys` say otherwise. */
export function figure(id: string, label: string, keys?: FieldDef): FieldDef {
  return number(id, label, { ...inFiltersAndReports, defaults: 0, ...keys })
}

/** A select that always holds one of its options. Its option list has the same id. */
export function choice(id: string, label: string, defaults: string): FieldDef {
  return select(id, label, id, { ...inFiltersAndReports, defaults, notnull: true })
}

/** The earnings of which a salary consists. */
export function salaryHeads(): FieldDef[] {
  return [
    figure('basicSalary', 'Basic Salary'),
    figure('hra', 'HRA', { expr: 'hra = basicSalary * .2' }),
    figure('conveyance', 'Conveyance'),
    figure('da', 'Dearness Allowance'),
    figure('uniform', 'Uniform'),
    figure('washing', 'Washing Allowance'),
    figure('tea', 'Tea'),
    figure('food', 'Food'),
    figure('shoe', 'Shoe'),
    figure('gratuity', 'Gratuity'),
  ]
}

/** How a salary is meant, and when its bonus is paid. */
export const wageBasis = (label: string) => select('wagesOn', label, 'wagesOn', { ...inFiltersAndReports, defaults: 'MonthlyBasis' })

export function bonusFields(bonus: number | null): FieldDef[] {
  return [
    choice('bonusPolicy', 'Bonus Policy ', 'na'),
    figure('bonus', 'Bonus', { defaults: bonus }),
    figure('bonusPercentage', 'Bonus Percentage', { defaults: 8.33 }),
  ]
}

// Print

export const fieldValue = (id: string) => value(`fields.${id}`)

export const employeeName: Pair = ['Employee Name:', bold(fieldValue('employeeId[0].name'))]

/** The page of an amount that a month's pay is raised or lowered by. Each line of `amounts` has one or two pairs. */
export const adjustmentPage = (idLabel: string, creationDate: string, ...amounts: Pair[][]) =>
  printPage(
    businessHeading,
    rule,
    pairs(
      [[idLabel, value('preview.id')]],
      [['Creation Date:', creationDate]],
      [employeeName],
      [
        ['Month:', fieldValue('month')],
        ['Year:', fieldValue('year')],
      ],
      ...amounts,
    ),
    rule,
  )

const headLabels = {
  basicSalary: 'Basic Salary:',
  hra: 'HRA:',
  conveyance: 'Conveyance:',
  da: 'DA:',
  food: 'Food:',
  tea: 'Tea:',
  bonus: 'Bonus:',
  gratuity: 'Gratuity:',
  uniform: 'Uniform:',
  shoe: 'Shoe:',
  washing: 'Washing Allowance:',
}

/** The heads under their caption, two a line. `labels` names those that the document words in its own way. */
export function salaryBlock(caption: string, labels?: Partial<typeof headLabels>): string {
  const printed = Object.entries({ ...headLabels, ...labels }).map(([id, label]): Pair => [label, fieldValue(id)])
  const lines = printed.flatMap((_, at) => (at % 2 === 0 ? [printed.slice(at, at + 2)] : []))
  return together(heading(caption), '<div style="height: 6px;"></div>', pairs(...lines))
}
