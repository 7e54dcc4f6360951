-- Registers by contract show the lines of payslips. Who works for no contract has a line as well now, and so have arrears: those
-- from before get theirs.
with unsplit as (
  select slip.id, fields, place
  from applications.docs slip
  cross join lateral (select slip.attributes -> 'customFields' as fields) as own
  left join lateral (
    select jsonb_build_object(
      'contractId', arrear.attributes #> '{customFields,contractId}',
      'customerId', contract.attributes #> '{customFields,customerId}',
      'locationCode', arrear.attributes #> '{customFields,locationCode}') as place
    from applications.docs arrear
    left join applications.docs contract on contract.type = 'contracts' and contract.owner_business_id = arrear.owner_business_id
      and contract.id = vyx_number(arrear.attributes #>> '{customFields,contractId,0}')
    where fields ->> 'payslipType' = 'arrear' and arrear.type = 'arrears' and arrear.owner_business_id = slip.owner_business_id
      and arrear.attributes #> '{customFields,employeeId}' = fields -> 'employeeId'
      and arrear.attributes #> '{customFields,arrearMonth}' = fields -> 'arrearMonth'
      and arrear.attributes #> '{customFields,arrearYear}' = fields -> 'arrearYear'
    order by arrear.id limit 1
  ) as made_good on true
  where slip.type = 'payslips' and slip.deleted_at is null
    and coalesce(nullif(fields -> 'contractSalaryItems', '[]'), 'null') = 'null'
)
update applications.docs slip
set attributes = jsonb_set(slip.attributes, '{customFields,contractSalaryItems}', jsonb_build_array(
  jsonb_strip_nulls(coalesce(place, '{}')) || (
    select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(fields) where key in (
      'designation', 'workingHrs', 'workingDays', 'attendanceDays', 'overtimeHrs', 'basicSalary', 'hra', 'conveyance', 'da', 'uniform',
      'washing', 'tea', 'food', 'shoe', 'bonus', 'overtime', 'otherIncome', 'gratuity', 'totalEarnings', 'pf', 'esi', 'advance',
      'lwfDeduction', 'employerLwfDeduction', 'professionalTax', 'incomeTax', 'otherDeductions', 'totalDeductions', 'netSalary'))))
from unsplit
where slip.id = unsplit.id;
