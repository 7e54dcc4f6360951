import type { GridCustomization } from './types'

export type { FolderGrid, GridCell, GridColumn, GridCustomization, GridRow, KeyboardCommand } from './types'

/** By folder. The code behind an entry loads with its first sheet. */
const customizations: Record<string, () => Promise<GridCustomization>> = {
  allocation: async () => (await import('app/rosters')).allocationRoster(),
  attendance: async () => (await import('app/rosters')).attendancePickers(),
  attendancesheets: async () => (await import('app/rosters')).attendancePickers(),
  attendancerecords: async () => (await import('app/rosters')).timeRecords(),
}

export const customizationOf = (doctypeId: string): (() => Promise<GridCustomization>) =>
  Object.hasOwn(customizations, doctypeId) ? customizations[doctypeId]! : async () => ({})
