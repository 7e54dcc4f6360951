-- The quarter of an invoice follows from its month. Those that were written by hand had none.
update applications.docs
set attributes = jsonb_set(attributes, '{customFields,quarter}', to_jsonb(ceil(vyx_number(attributes #>> '{customFields,month}') / 3)::integer::text))
where type = 'invoices' and deleted_at is null and attributes #>> '{customFields,quarter}' is null
  and vyx_number(attributes #>> '{customFields,month}') between 1 and 12;

-- Folders of every business get the rule for it, and refuse lines of stock that name no product. The server knows the rules, and
-- adds them when it starts.
update directory.businesses set attributes = jsonb_set(attributes, '{fieldsToComplete}', coalesce(attributes -> 'fieldsToComplete', '[]') || '[
  ["invoices", "quarter"],
  ["purchase", "items.productId"],
  ["inventoryAdjustments", "items.productId"]
]');
