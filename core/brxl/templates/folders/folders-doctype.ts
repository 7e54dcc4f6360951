/** The folders of a business as a doctype: their lists, the form in which an administrator edits one, and a new business's own. */
import type {
  AppMenuEntry,
  DoctypeArgs,
  DoctypeModule,
  FieldDef,
  FolderRow,
  QueryFn,
  QueryInputs,
  TxnDef,
  VyxDoctypes,
} from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { appSettings } from '../../components/app-settings/app-settings'
import { field, text, textarea } from '../../components/resources/field-builders'
import { folderRowOf } from '../../components/settings'
import { kindTxns } from '../../components/txns/kind-txns'
import type { ServerFunction } from '../../components/txns/server-functions'
import { checkPermissionGroups, txnRun } from '../../components/txns/txn-run'
import * as lists from './folder-lists'
import { getDataSources, getSequences } from './resources'
import { starterFolders } from './starter-folders'

export function createFoldersDoctype(vyxDoctypes: VyxDoctypes): DoctypeModule {
  const appMenu: QueryFn<AppMenuEntry[]> = (args) => (inputs) => {
    const checkTxn = txnRun(vyxDoctypes).checkTxnFn(args)(inputs, { atxns: settingsTxns })
    const newFolder = { label: 'New Folder', row: {}, txnId: 'create' }
    return [
      { name: 'New Folder', path: 'folder-details.html', params: newFolder, check: checkTxn('create') },
      { name: 'Folder Settings', path: 'app-settings-list.html', check: checkTxn('edit') },
    ].filter(({ check }) => check)
  }

  return {
    queries: {
      fields,
      constraints: (args) => (inputs) => currentFolderRow(args, inputs).constraints,
      enumFolders: (args) => () => lists.enumFolders(args),
      availableFolders: (args) => () => lists.availableFolders(args),
      availableFoldersForCopy: (args) => () => lists.availableFoldersForCopy(args),
      availableFoldersForSettings: (args) => () => lists.availableFoldersForSettings(args),
      availableFoldersForShare: (args) => () => lists.availableFoldersForShare(args),
      enumFoldersOfAllTypes: (args) => (inputs) => lists.enumFoldersOfAllTypes(args, typeOf(inputs)),
      availableRootFolders: (args) => (inputs) => lists.availableRootFolders(args, typeOf(inputs)),
      availableFoldersOfAllTypes: (args) => (inputs) => lists.availableFoldersOfAllTypes(args, typeOf(inputs)),
      availableSubFolders: (args) => (inputs) => lists.availableSubFolders(args, String(inputs.folderId), typeOf(inputs)),
      folderPostValue,
      appMenu,
      getModulesConfig: (args) => (inputs) => lists.modulesConfig(args, typeOf(inputs)),
      getFolderConf: (args) => (inputs) => lists.folderFinder(args, inputs.isSignup, typeOf(inputs))(String(inputs.folderId)),
      shouldEnableFolder: (args) => (inputs) =>
        lists.shouldEnableFolder(
          lists.folderFinder(args, inputs.isSignup, typeOf(inputs)),
          String(inputs.folderName),
          (inputs.selectedApps ?? {}) as lists.Modules,
        ),
      ...kindTxns(vyxDoctypes, { atxns: settingsTxns }, ['permittedTxns', 'txnServerHandler']),
      appSettings: (args) => (inputs) => appSettings(args)(inputs, { currentFolderRow: currentFolderRow(args, inputs) }),
      starterFolders: () => () => starterFolders(),
      datasources: (args) => (inputs) => {
        const { id } = inputs
        return getDataSources(args)(inputs).filter((source) => typeof id !== 'string' || source.id === id)
      },
      sequences: getSequences,
    },
  }
}

/** Changing settings, each step with its function on the server. */
const settingsTxns: QueryFn<TxnDef[]> = (args) => () => {
  const admin = checkPermissionGroups(args, ['admin'])
  const signedIn = Boolean(args.env?.userId)
  const txn = (id: string, label: string, check: boolean, txnServerHandler?: ServerFunction): TxnDef => ({
    id,
    label,
    system: true,
    check,
    ...(txnServerHandler && { txnServerHandler }),
  })
  return [
    txn('create', 'Create', admin, 'vyx_apply_app_settings'),
    txn('edit', 'Edit', admin, 'vyx_apply_app_settings'),
    txn('instanceEdit', 'View', admin, 'vyx_apply_app_settings'),
    txn('delete', 'Delete', admin, 'vyx_delete_app_settings'),
    { id: 'view', check: admin },
    txn('list', 'List', admin),
    txn('txnCreate', 'Create Txn', admin, 'vyx_apply_app_settings'),
    txn('txnEdit', 'Edit Txn', admin, 'vyx_apply_app_settings'),
    txn('subscribeFolder', 'Subscribe Folder', admin, 'vyx_subscribe_folder'),
    txn('unSubscribeFolder', 'Unsubscribe Folder', admin, 'vyx_unsubscribe_folder'),
    txn('editUserSetting', 'Edit user setting', signedIn, 'vyx_apply_app_settings'),
    txn('deleteUserSetting', 'Delete user setting', signedIn, 'vyx_delete_app_settings'),
    txn('applyDisplayOrder', 'Apply Display Orders', signedIn, 'vyx_apply_display_order'),
  ]
}

/** The form of a folder's properties. Layouts can be written once the folder exists. */
const fields: QueryFn<FieldDef[]> =
  (args) =>
  ({ selTxn, values }) => {
    const creating = selTxn === 'create'
    const whenEdited = { readonlyExpr: String(!creating) }
    const layout = values?.templateId === 'tracking' ? 'textarea' : 'hidden'
    return [
      text('id', 'Name', { vyxConstraint: ['alphanumeric'], ...whenEdited }),
      text('label', 'Display Name'),
      field(layout, 'printPreviewTemplate', 'Print Preview Template'),
      textarea('constraints', 'Constraints'),
      field(creating ? 'select' : 'hidden', 'sourceFolderId', 'Copy From', {
        ...whenEdited,
        source: { data: creating ? lists.availableFoldersForCopy(args) : [] },
        textField: 'label',
        valueField: 'id',
        defaults: 'blank',
      }),
      field(layout, 'rowTemplate', 'Row Template'),
    ]
  }

/** The row to store from the form: a copy of another folder under its own name, or the folder's own with new properties. */
const folderPostValue: QueryFn<FolderRow | undefined> =
  (args) =>
  ({ selTxn, values = {} }) => {
    const { id, label, constraints, printPreviewTemplate, rowTemplate, sourceFolderId } = values as FolderRow & { sourceFolderId?: string }
    if (selTxn === 'create') return { ...copyOfFolder(args, sourceFolderId), id, label, constraints, canDisable: true, canShare: true }
    if (selTxn === 'edit') return { ...copyOfFolder(args, id), label, printPreviewTemplate, rowTemplate, constraints }
    return undefined
  }

function copyOfFolder(args: DoctypeArgs, folderId?: string): FolderRow {
  const row = folderRowOf(args, folderId)
  if (!row) throw new Error(`There is no folder "${folderId ?? ''}".`)
  return vyxUtility.clone(row)
}

function currentFolderRow(args: DoctypeArgs, { doctypeId, currentFolderRow: row }: QueryInputs): FolderRow {
  return (row as FolderRow | undefined) ?? folderRowOf(args, doctypeId) ?? {}
}

const typeOf = ({ type }: QueryInputs) => (typeof type === 'string' && type !== '' ? type : undefined)
