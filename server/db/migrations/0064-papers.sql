-- Print layouts, the state of an office that names none, the states offered for a customer, and "Net Payable" without its paise get
-- their new form where nobody has changed them since they were delivered. The server knows it, and writes it when it starts.
update directory.businesses set attributes = jsonb_set(attributes, '{textsToRenew}', coalesce(attributes -> 'textsToRenew', '[]') || '[
  ["businessdocs", "printPreviewTemplate", "a4c33a4004919c108468daa5e8eb824e"],
  ["recruitment", "printPreviewTemplate", "31118e96a70bb5287c5f9ce5ac202f4a"],
  ["salarystructuregroups", "printPreviewTemplate", "93f2758e1abe40b169f5f166c0f62bdf"],
  ["salarystructure", "printPreviewTemplate", "8acc7539ee8841f09b5f0e07fe461c65"],
  ["contracts", "printPreviewTemplate", "9e85de06a4ee74631044fc277a3ad97b"],
  ["arrears", "printPreviewTemplate", "6644a894b228d3ea971e1e2ee7585f26"],
  ["invoices", "printPreviewTemplate", "3eed75e9e1b384c3cfc8f666631799a3"],
  ["orders", "printPreviewTemplate", "5a03c7974f34b6a75afe6275335e59c9"],
  ["quotations", "printPreviewTemplate", "d0c4bf37a3d494dd7999e3186c0c5580"],
  ["invoices", "customField.businessLocationId.expr", "ed678b8d433c2c541ea8338496f18466"],
  ["invoices", "customField.netPayable.format", "a7bd935a88c629dc11c52e0c16c2a8a0"],
  ["invoices", "customField.cBillingState.dataExpr", "729f03176bedcd1a9813e7d074f42c3f"]
]');

-- A new invoice takes the customer's only GSTIN, state and site by itself.
update directory.businesses set attributes = jsonb_set(attributes, '{fieldsToComplete}',
  coalesce(attributes -> 'fieldsToComplete', '[]') || '[["invoices", "cBillingState"]]');
