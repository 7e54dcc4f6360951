-- Quotations take the rate of state insurance from "Business Policy", unless a firm has changed how they are priced. The server knows
-- the new text, and writes it when it starts. Stored ones keep their price until somebody edits them.
update directory.businesses set attributes = jsonb_set(attributes, '{textsToRenew}', coalesce(attributes -> 'textsToRenew', '[]') || '[
  ["quotations", "customField.quotationItemsWithSSG.expr", "131c0447feb95fd3b5ed2ce48d42e560"]
]');
