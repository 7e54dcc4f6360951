-- The GSTINs that an invoice offers and the sites of its lines are those of its customer, and "Business Documents" print days in the
-- firm's time. Each text gets its new form where nobody has changed it. The server writes it when it starts.
update directory.businesses set attributes = jsonb_set(attributes, '{textsToRenew}', coalesce(attributes -> 'textsToRenew', '[]') || '[
  ["invoices", "customField.cgstIn.dataExpr", "019e5c90c474c2b5bf1bf30ada197a0c"],
  ["invoices", "customField.cBillingState.expr", "28086d0072fc64e151e67c73cf93a839"],
  ["businessdocs", "printPreviewTemplate", "d3ee9d7cd50144f86e6dffa358e1e5c8"]
]');
