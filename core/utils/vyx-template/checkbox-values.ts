interface CheckboxValues {
  text?: string
  value: { trueValue: unknown; falseValue: unknown }
}

/** What a box stores when it is ticked and when it is not. Definitions say it in several ways. */
export function getCheckboxValues(data: unknown): CheckboxValues {
  if (typeof data === 'string') return { text: data, value: { trueValue: data, falseValue: '' } }
  const { value, text, ...own } = (data ?? {}) as { value?: unknown; text?: string; trueValue?: unknown; falseValue?: unknown }
  if (typeof value === 'string') return { text: text ?? value, value: { trueValue: value, falseValue: '' } }
  const given = (typeof value === 'object' && value ? value : own) as typeof own
  return {
    text: text ?? (typeof given.trueValue === 'string' && value ? given.trueValue : undefined),
    value: { trueValue: given.trueValue ?? true, falseValue: given.falseValue ?? false },
  }
}
