-- Guards count as "team" no longer, and go on reading the names of their groups. The server knows the new rules, and writes them when it
-- starts, unless a firm has its own.
update directory.businesses set attributes = jsonb_set(attributes, '{textsToRenew}', coalesce(attributes -> 'textsToRenew', '[]') || '[
  ["groups", "txn.view.permissions", "aa435f4b610460901aff86ec4ad720b0"],
  ["groups", "txn.list.permissions", "aa435f4b610460901aff86ec4ad720b0"]
]');
