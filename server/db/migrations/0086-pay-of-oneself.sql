-- Nobody but the office changes what decides his own pay, unless a firm has a rule of its own there. The server knows the rule, and
-- adds it when it starts.
update directory.businesses set attributes = jsonb_set(attributes, '{fieldsToComplete}', coalesce(attributes -> 'fieldsToComplete', '[]') || '[
  ["employees", "employeeType", "readonlyExpr"],
  ["employees", "designation", "readonlyExpr"],
  ["employees", "designationsForClientDeployment", "readonlyExpr"],
  ["employees", "dateOfJoining", "readonlyExpr"],
  ["employees", "dateOfLeaving", "readonlyExpr"],
  ["employees", "pfDeduct", "readonlyExpr"],
  ["employees", "pfExceed", "readonlyExpr"],
  ["employees", "esiDeduct", "readonlyExpr"],
  ["employees", "esiExceed", "readonlyExpr"],
  ["employees", "esiPercentage", "readonlyExpr"],
  ["employees", "weeklyRestPolicyItems", "readonlyExpr"]
]');
