-- Who joined by invitation or signed up, and partners by a code, were stored without the defaults of their folder.
-- The server knows these, and gives them to the marked records when it starts.
update applications.docs set attributes = attributes || '{"lacksDefaults": true}'
where deleted_at is null
  and (type = 'employees' and created_by = id or type = 'partners' and txn_date = creation_date);
