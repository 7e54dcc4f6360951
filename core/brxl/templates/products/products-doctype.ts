/** A catalogue of products, each new, published or disabled. */
import type { ClientConfig, DoctypeModule, FieldDef, QueryFn, QueryInputs, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { folderKind, onNew, onRecord, storedIn } from '../../components/kind/folder-kind'
import { filterFieldsByActiveModules } from '../../components/resources/custom-fields'
import { field, number, select, text } from '../../components/resources/field-builders'
import { type SystemTxn, systemTxns } from '../../doctypes/system-doctype'

const clientConfig: ClientConfig = {
  partials: { list: 'products-list.html', edit: 'product-details.html', print: 'print-document.html' },
  urls: { list: '/txn/list', txn: '/txn/apply' },
}

const serverConfig = storedIn('products', 'vyxview_docs_list')

const statuses = ['new', 'published', 'disabled']

const inStatus =
  (...from: string[]) =>
  ({ row }: { row?: { status?: string } }) =>
    from.includes(row?.status ?? '')

const txns: SystemTxn<{ status?: string }>[] = [
  { id: 'create', label: 'Create', txnServerHandler: 'vyx_products_txn_create', check: onNew },
  { id: 'edit', label: 'Edit', txnServerHandler: 'vyx_products_txn_edit', check: onRecord },
  { id: 'delete', label: 'Delete', txnServerHandler: 'vyx_products_txn_delete', check: onRecord },
  { id: 'view', label: 'View', check: onRecord },
  { id: 'list', label: 'List', check: onRecord },
  { id: 'publish', label: 'Publish', txnServerHandler: 'vyx_products_txn_publish', check: inStatus('new', 'disabled') },
  { id: 'disable', label: 'Disable', txnServerHandler: 'vyx_products_txn_disable', check: inStatus('new', 'published') },
]

const stockFolders = ['inventoryAdjustments', 'purchase']

/** Fields about stock, and the folders of which one must be in use. */
const fieldsByFolders = {
  openingStock: stockFolders,
  stockInHand: stockFolders,
  lowStockQty: stockFolders,
  reorder: stockFolders,
  forSale: stockFolders,
  forPurchase: stockFolders,
}

export function createProductsDoctype(vyxDoctypes: VyxDoctypes): DoctypeModule {
  const kind = { clientConfig, serverConfig, ownFields, atxns: systemTxns(txns), filterScreen: 'products-list-filters.html' }
  const queries = folderKind(vyxDoctypes, kind)

  const fields: QueryFn<FieldDef[]> = (args) => (inputs) => {
    const all = queries.fields(args)(inputs)
    if (inputs.overrideFields) vyxUtility.applyOverridesOnFields(all, inputs.overrideFields)
    return filterFieldsByActiveModules(args)({ ...inputs, fields: all, fieldsByFolders })
  }

  return { queries: { ...queries, fields } }
}

function ownFields({ selTxn = '' }: QueryInputs): FieldDef[] {
  const whenViewed = { readonlyExpr: String(selTxn === 'view') }
  return [
    field(selTxn === 'brixel' ? 'docpicker' : 'hidden', 'id', 'Id', {
      readonlyExpr: 'true',
      includeInFilters: true,
      includeInReports: true,
    }),
    select(
      'status',
      'Status',
      statuses.map((status) => ({ id: status, label: status })),
      // Later on it changes by publishing and disabling.
      { readonlyExpr: String(!['create', 'filter'].includes(selTxn)), textField: 'label', valueField: 'id' },
    ),
    text('code', 'Product Code', whenViewed),
    text('name', 'Product Name', whenViewed),
    text('keywords', 'Keywords', whenViewed),
    text('description', 'Description', whenViewed),
    number('price', 'Sell Price', whenViewed),
    select('currencyId', 'Currency', {
      ...whenViewed,
      placeholder: 'Select',
      defaults: 5,
      source: { url: '/common/currencies-list' },
      textField: 'description',
      valueField: 'id',
    }),
  ]
}
