/** What reports ask of a folder. Menus that offer its saved reports will use it. */

import type { Folder } from 'app/data/folder-service'
import type { AppMenuEntry } from 'core/lib/vyx-doctypes'

export const getCombinedReports = (folder: Folder) => folder.ask<AppMenuEntry[]>('combinedFilters')
export const getGstReports = (folder: Folder) => folder.ask<AppMenuEntry[]>('gstReportFilters')
