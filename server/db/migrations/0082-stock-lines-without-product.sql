-- A line of stock that names no product has this one fault, unless a firm judges quantities in its own way. The server knows the new
-- text, and writes it when it starts.
update directory.businesses set attributes = jsonb_set(attributes, '{textsToRenew}', coalesce(attributes -> 'textsToRenew', '[]') || '[
  ["purchase", "customField.items.recordDef.4.validExpr", "ac182448d833cf68cbceee2653adb18c"],
  ["inventoryAdjustments", "customField.items.recordDef.4.validExpr", "b6c70e92d6adfe84f1a7d38468e30640"]
]');
