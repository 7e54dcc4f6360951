-- The list of invoices shows their numbers, unless a firm has changed its rows. The server writes the new ones when it starts.
update directory.businesses set attributes = jsonb_set(attributes, '{textsToRenew}', coalesce(attributes -> 'textsToRenew', '[]') || '[
  ["invoices", "rowTemplate", "9595bb484a212270a0dbd0eead430469"]
]');
