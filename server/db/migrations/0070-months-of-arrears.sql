-- A regular payslip says nothing of arrears. The server knows when the month shows, and writes it when it starts.
update directory.businesses set attributes = jsonb_set(attributes, '{fieldsToComplete}',
  coalesce(attributes -> 'fieldsToComplete', '[]') || '[["payslips", "arrearMonth"], ["payslips", "arrearYear"]]');
