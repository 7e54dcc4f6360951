import { grouped } from './grouped'

/** Texts that several records have get the number of their record. */
export function toldApart(named: { id?: unknown; text: string }[]): string[] {
  const ofText = grouped(named, ({ text }) => text)
  const isShared = (text: string, own: unknown) => ofText.get(text)!.some(({ id }) => id !== own)
  return named.map(({ id, text }) => (isShared(text, id) ? `${text} [${id}]` : text))
}
