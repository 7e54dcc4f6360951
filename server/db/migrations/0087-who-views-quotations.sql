-- Everybody who signed in could view quotations, unless a firm has a rule of its own for it. Now administrators can. The server knows
-- the rule, and adds it when it starts.
update directory.businesses set attributes = jsonb_set(attributes, '{stepsToComplete}',
  coalesce(attributes -> 'stepsToComplete', '[]') || '[["quotations", "view"]]');
