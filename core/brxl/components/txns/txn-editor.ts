/** The form in which an administrator edits one transaction of a folder, and the definition that is stored from its values. */
import type { FieldDef, QueryFn, TxnDef } from 'core/lib/vyx-doctypes'
import { section, text, textarea } from '../resources/field-builders'

/** A new transaction gets its texts once it is stored. Of a built-in one only the permissions are the business's own. */
const editableFields: Record<string, { own: string[]; system: string[] }> = {
  txnCreate: { own: ['id', 'label'], system: ['label'] },
  txnEdit: { own: ['label', 'conditions', 'permissions', 'actions'], system: ['label', 'permissions'] },
}

const optionalKeys = [
  'displayOrder',
  'conditions',
  'actions',
  'permissions',
  'sharedGroups',
  'sharedPermissions',
  'notifications',
  'txnClientHandler',
  'txnServerHandler',
  'txnPostHandler',
  'txnWorkerHandler',
  'txnPrefillConfig',
] as const

/** The owner of a shared folder decides on names, conditions and actions. */
export const txnEditorFields: QueryFn<FieldDef[]> =
  ({ shared }) =>
  ({ doctypeId, selTxn = '', values }) => {
    const editable = editableFields[selTxn]?.[values?.system ? 'system' : 'own'] ?? []
    const readonly = (id: string) => !editable.includes(id)
    const brixelSection = (id: string, label: string, domain: string, caption: string) =>
      section(`${id}Editor`, label, [textarea(id, caption, { path: id, domain, doctypeId })], { readonly: readonly(id) })

    return [
      text('id', 'Name', { readonly: readonly('id'), vyxConstraint: ['alphanumeric'] }),
      text('label', 'Display Name', { readonly: Boolean(shared) || readonly('label') }),
      ...(shared ? [] : [brixelSection('conditions', 'Conditions', 'txnConditions', 'Transaction conditions')]),
      brixelSection('permissions', 'Permissions', 'txnPermissions', 'Transaction permissions'),
      ...(shared ? [] : [brixelSection('actions', 'Actions', 'txnActions', 'Transaction actions')]),
    ]
  }

/** Everything that is empty is stored as null, so that it also empties what a built-in transaction brings along. */
export const txnPostValue: QueryFn<TxnDef> =
  () =>
  ({ values = {} }) => {
    const { id, label, system, editable } = values as TxnDef
    const optional = Object.fromEntries(optionalKeys.map((key) => [key, values[key] || null]))
    return { id, label, ...optional, system: system || false, editable: editable ?? true }
  }
