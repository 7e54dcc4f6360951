/** A small business for tests. Its settings are frozen to the bottom, so that a test fails when anything changes them. */
import { settings } from 'core/brxl/testing/business'
import { clone } from 'core/utils/vyx-utility/objects'
import type { DoctypeArgs, FolderRow, UserEnv } from '../types'

export interface SampleBusiness {
  folders?: Record<string, FolderRow>
  /** Setting types of "resources": `{ datasource: { ... } }`. */
  resources?: Record<string, Record<string, unknown>>
  env?: UserEnv
  /** Settings that may change are read anew at every question. */
  mayChange?: boolean
}

export const businessId = 42

export function sampleBusiness({ folders = {}, resources = {}, env = {}, mayChange = false }: SampleBusiness): DoctypeArgs {
  const rows = Object.entries(folders).map(([id, row]) => [id, { id, label: id, templateId: 'tracking', enabled: true, ...row }])
  const bsettings = settings({ folders: { folder: Object.fromEntries(rows) }, resources })
  return { businessId, env, bsettings: mayChange ? clone(bsettings) : bsettings }
}
