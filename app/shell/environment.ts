import type { BusinessSettings, UserEnv } from 'core/lib/vyx-doctypes'
import type { FolderEntries } from './navigator/folder-entries'

/** The signed-in user's environment, settings and businesses. Valid once the shell is loaded. */
export interface VyxShell extends FolderEntries {
  getEnv(): UserEnv
  getUsettings(): Record<string, unknown> | undefined
  getAvailableFolders(): { id: string; label: string }[]
  getBusinessEnvData(businessId?: number): BusinessEnvRow | undefined
  /** Settings of the user's own business. */
  getBsettings(): BusinessSettings
  getProfileData(businessId?: number): { name?: string; [key: string]: unknown }
  updateBsettings(businessId: number, bsettings: BusinessSettings): void
  applyAppSettings(edits: unknown, txnId?: string): Promise<unknown>
  deleteAppSettings(edits: unknown, txnId?: string): Promise<unknown>
  checkBrixholm(): boolean
  /** Settings and partner record of a business that shares folders. Asks the server once per business. */
  loadBusiness(businessId: number): Promise<void>
}

export interface BusinessEnvRow {
  id: number
  bsettings: BusinessSettings
  bsettingsJsl?: unknown
  [key: string]: unknown
}
