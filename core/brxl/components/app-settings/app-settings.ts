/** The settings page of a folder: its switches, and the ways to its properties, fields, transactions and sharing. */
import type { FieldDef, QueryFn } from 'core/lib/vyx-doctypes'
import { checkbox, link } from '../resources/field-builders'

/** A switch writes the setting at `path`, a link opens the screen `partial` with `params`. */
type AppSettingEntry = FieldDef & { check: boolean }

/** `currentFolderRow` is the folder's row in the settings, or an empty record. */
export const appSettings: QueryFn<AppSettingEntry[]> =
  ({ businessId, shared }) =>
  ({ doctypeId }, { currentFolderRow: row = {} } = {}) => {
    const isFolder = Boolean(doctypeId)
    const isOwnFolder = isFolder && !shared
    const { label } = row

    const toggle = (id: string, caption: string, check?: boolean) => ({
      ...checkbox(id, caption, { defaults: false, path: `folders.folder[${businessId}].${doctypeId}.${id}` }),
      check: Boolean(check),
    })
    const screen = (id: string, caption: string, partial: string, params: Record<string, unknown>, check: boolean) => ({
      ...link(id, caption, { partial, params }),
      check,
    })

    return [
      toggle('enabled', 'App enabled for business', isFolder && row.canDisable),
      toggle('enableOfflineOperation', 'Enable offline operation', isOwnFolder && row.allowOfflineOperation),
      screen(
        'folderProperties',
        'Properties',
        'folder-details.html',
        { row, txnId: 'edit', label: `${label ?? ''} - Properties` },
        isOwnFolder,
      ),
      screen(
        'customFields',
        'Fields',
        'doctype-config.html',
        { label, doctypeId, settingType: 'field' },
        isOwnFolder && row.folderType === 'local',
      ),
      screen('txns', 'Transactions', 'doctype-config.html', { label, doctypeId, settingType: 'txn', currentFolderRow: row }, isFolder),
      screen('shared-folder', 'Sharing', 'shared-folder-config.html', { label, doctypeId, currentFolderRow: row }, true),
    ].filter(({ check }) => check)
  }
