-- The list of payslips shows which are approved, unless a firm has changed its rows. The server writes the new ones when it starts.
update directory.businesses set attributes = jsonb_set(attributes, '{textsToRenew}', coalesce(attributes -> 'textsToRenew', '[]') || '[
  ["payslips", "rowTemplate", "d433aa11a4891c3132eeac10aae7de01"]
]');
