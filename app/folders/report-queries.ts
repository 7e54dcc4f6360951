/** What reports ask of a folder. Nothing here calls it yet. */

import type { Folder } from 'app/data/folder-service'
import type { AppMenuEntry } from 'core/lib/vyx-doctypes'

export const getCombinedReports = (folder: Folder) => folder.ask<AppMenuEntry[]>('combinedFilters')
export const getGstReports = (folder: Folder) => folder.ask<AppMenuEntry[]>('gstReportFilters')
