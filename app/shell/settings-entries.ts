import type { Services } from 'app/services'
import type { SettingsEntry as CoreEntry } from 'core/brxl/doctypes/users/settings-menu'
import { fullPagePath } from './pages'

/** One entry of the settings menu that the core gives for the user. */
export type SettingsEntry = Omit<CoreEntry, 'check'>

export const settingsEntries = ({ vyxDoctypeService, vyxShell }: Services): SettingsEntry[] =>
  vyxDoctypeService.forBusiness(vyxShell.getEnv().businessId).ask<SettingsEntry[]>('users', 'settings') ?? []

export const openSettingsEntry = ({ navigator }: Services, { settingPath, displayName, options }: SettingsEntry) =>
  navigator.openPage(fullPagePath(settingPath), { label: displayName, ...options })
