import type { GridCustomization } from './types'

export type { FolderGrid, GridCell, GridColumn, GridCustomization, GridRow, KeyboardCommand } from './types'

/** By folder. The code behind an entry loads with its first sheet. */
const customizations: Record<string, 'later' | (() => Promise<GridCustomization>)> = {
  allocation: 'later',
}

/** Nothing for a folder whose sheet is not there yet. */
export function customizationOf(doctypeId: string): (() => Promise<GridCustomization>) | undefined {
  const own = Object.hasOwn(customizations, doctypeId) ? customizations[doctypeId] : async () => ({})
  return own === 'later' ? undefined : own
}
