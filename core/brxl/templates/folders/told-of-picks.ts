import type { FieldsOf, FolderId } from 'core/brxl/records'

type PickedFields = { [Folder in FolderId]?: readonly (keyof FieldsOf<Folder>)[] }

/**
 * What the records of a folder tell of those that they pick, also to people who may not open these: by folder, and by the folder
 * of the picked record. Rates and pay are never among it.
 */
export const toldOfPicks: Record<string, PickedFields> = {
  // Without it a month of duty has other days, hours and people for each of those who plan it.
  allocation: {
    contracts: ['contractPeriod', 'attendancePolicy', 'payrollDaysPolicy'],
    employees: ['dateOfJoining', 'dateOfLeaving', 'weeklyRestPolicyItems'],
    partners: ['shiftItems', 'weeklyRestPolicy'],
  },
}
