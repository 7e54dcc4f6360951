import { valuesOf } from 'core/utils/vyx-utility/record-values'
import type { StoredRecord } from 'server/records/stored-record'
import { firmOf, rule } from 'server/txns/firm'
import type { TxnRun } from 'server/txns/txn-run'

/** Follows a change of orders: their distributors owe what was ordered less what was paid. An order may have changed hands. */
export async function settleOrders(txn: TxnRun): Promise<StoredRecord[]> {
  const distributors = new Set([...txn.before, ...txn.records].flatMap(distributorsOf))
  if (!distributors.size) return []
  const firm = firmOf(txn)
  // Locked before the orders are added up, so that each of two orders counts that are saved at the same moment.
  for (const partner of await firm.find('partners', rule`id containedIn ${[...distributors]}`, 'locked')) {
    const outstandingAmount = await outstandingOf(txn, partner.id)
    const known = partner.attributes.ordersSummary as { outstandingAmount?: number } | undefined
    if (known?.outstandingAmount === outstandingAmount) continue
    await firm.edit('partners', [partner], {}, { attributes: { ordersSummary: { outstandingAmount } } })
    await showInOrders(txn, partner.id, outstandingAmount)
  }
  return []
}

const distributorsOf = (order: StoredRecord): number[] => ((valuesOf(order).distributorId ?? []) as { id: number }[]).map(({ id }) => id)

async function outstandingOf({ db, folder }: TxnRun, distributor: number): Promise<number> {
  const [{ amount }] = await db.rows<{ amount: number }>(
    `select round(coalesce(sum(ordered - paid), 0), 2)::float8 as amount
     from applications.docs,
       lateral (select attributes -> 'customFields' as fields) as custom,
       lateral (select coalesce(vyx_number(fields ->> 'orderAmount'), 0) as ordered) as value,
       lateral (select coalesce(sum(vyx_number(payment #>> '{}')), 0) as paid
                from jsonb_path_query(fields, '$.payments[*].paymentAmount') as payment) as payments
     where owner_business_id = $1 and type = $2 and deleted_at is null and fields -> 'distributorId' @> to_jsonb($3::bigint)`,
    [folder.ownerBusinessId, folder.id, distributor],
  )
  return amount
}

/** The orders of the distributor show it as well. Nobody has changed them by that. */
async function showInOrders({ db, folder, store }: TxnRun, distributor: number, amount: number) {
  await store.flush()
  await db.rows(
    `update applications.docs set attributes = jsonb_set(attributes, '{customFields,outstandingAmount}', to_jsonb($4::float8))
     where owner_business_id = $1 and type = $2 and deleted_at is null and attributes #> '{customFields,distributorId}' @> to_jsonb($3::bigint)`,
    [folder.ownerBusinessId, folder.id, distributor, amount],
  )
  store.forget()
}
