import type { HelpEntry } from 'app/shell/help-menu'
import type { GridCell, GridColumn, KeyboardCommand } from './types'

type Pressed = Pick<KeyboardEvent, 'code' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>

/** The command for a key: one of the column in which the focus stands goes before one of the whole sheet. */
export function commandFor(pressed: Pressed, common: KeyboardCommand[], column?: GridColumn): KeyboardCommand | undefined {
  const isMeant = (command: KeyboardCommand) => isPressed(command.keys, pressed) && command.active?.() !== false
  return column?.keyboardCommands?.find(isMeant) ?? common.find(isMeant)
}

/** Keys go by their place on the keyboard, for Alt changes the letter on some. Cmd counts as Ctrl. */
function isPressed(keys: string, { code, altKey, ctrlKey, metaKey, shiftKey }: Pressed): boolean {
  const parts = keys.split('+')
  const key = parts.pop()!
  const names = [key, `Key${key}`, `Digit${key}`]
  return (
    names.includes(code) &&
    parts.includes('Alt') === altKey &&
    parts.includes('Ctrl') === (ctrlKey || metaKey) &&
    parts.includes('Shift') === shiftKey
  )
}

const groups = ['Rows', 'Cells', 'Filters', 'Grid'] as const

/** Every active command once, under its group. `focused` tells for which cell a chosen one runs. */
export function helpEntries(common: KeyboardCommand[], columns: readonly GridColumn[], focused: () => GridCell | undefined): HelpEntry[] {
  const ofColumns = columns
    .flatMap((column) => [column, ...(column.children ?? [])])
    .flatMap(({ keyboardCommands }) => keyboardCommands ?? [])
  const texts = new Set<string>()
  const commands = [...common, ...ofColumns].filter((command) => {
    const text = helpText(command)
    if (command.active?.() === false || texts.has(text)) return false
    texts.add(text)
    return true
  })
  return groups.flatMap((group) => {
    const own = commands.filter((command) => command.group === group)
    if (own.length === 0) return []
    return [
      { id: group, text: group },
      ...own.map((command) => ({ id: helpText(command), parent: group, text: helpText(command), run: () => command.run(focused()) })),
    ]
  })
}

const keyNames: Record<string, string> = { ArrowLeft: 'Left Arrow', ArrowRight: 'Right Arrow', Delete: 'DEL' }

const helpText = ({ keys, text }: KeyboardCommand) => `${keys.replace(/\w+$/, (key) => keyNames[key] ?? key)} : ${text}`
