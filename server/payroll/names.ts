import type { RecordOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { personName } from 'core/utils/vyx-utility/record-values'

export const nameOf = (employee: RecordOf<'employees'>) => personName(employee) || String(employee.id)

/** Two people of one name are told apart by their numbers. */
export function toldApart<Line extends { title: string }>(lines: [employee: number, line: Line][]): Line[] {
  const ofTitle = grouped(lines, ([, { title }]) => title)
  const hasNamesake = (title: string) => new Set(ofTitle.get(title)!.map(([id]) => id)).size > 1
  return lines.map(([id, line]) => (hasNamesake(line.title) ? { ...line, title: `${line.title} [${id}]` } : line))
}
