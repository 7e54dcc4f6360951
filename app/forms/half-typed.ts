/** What a box wants to be given, by its type. */
const parts: Record<string, string> = {
  date: 'day, month and year',
  'datetime-local': 'day, month, year and time',
  time: 'hours and minutes',
  month: 'month and year',
  week: 'week and year',
  number: 'a number',
}

/** A date without its year is no date to the browser, and would be saved as none. A year being typed is 2, 20 and 202 first. */
export const isHalfTyped = ({ validity, value }: HTMLInputElement) => validity.badInput || /^0\d{3}-/.test(value)

/** Finds the first such box, and what to say. */
export function findHalfTyped(form: HTMLElement | null): { box: HTMLInputElement; message: string } | undefined {
  const box = [...(form?.querySelectorAll('input') ?? [])].find(isHalfTyped)
  if (!box) return undefined
  const row = box.closest<HTMLElement>('[data-field]')
  const name = row?.querySelector('.name')?.textContent ?? box.getAttribute('aria-label') ?? row?.dataset.field
  return { box, message: `${name}: enter ${parts[box.type] ?? 'the whole value'}.` }
}
