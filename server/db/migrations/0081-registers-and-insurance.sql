-- The salary register names the designation and not its number, and no rate of state insurance that is long past. The return of state
-- insurance leaves out who was never insured. Columns and filters that a firm has changed stay.
with mended (header, delivered, anew) as (values
  ('Designation', 'employeeId.designation.id', '{"expr": "employeeId.designation.name", "type": "string"}'::jsonb),
  ('ESI(1.75%)', 'esi', '{"header": "ESI"}')
), cols as (
  select report.ctid as place, anew is not null as is_mended, at, col || coalesce(anew, '{}') as col
  from applications.settings report
  cross join lateral (select value::jsonb #> '{projections,cols}' as stored) as listed
  cross join lateral jsonb_array_elements(case jsonb_typeof(stored) when 'array' then stored end) with ordinality as each (col, at)
  left join mended on header = col ->> 'header' and delivered = col ->> 'expr'
  where application = 'resources' and setting_type = 'report'
), changed as (
  update applications.settings report
  set value = jsonb_set(value::jsonb, '{projections,cols}', anew.cols)::json
  from (select place, jsonb_agg(col order by at) as cols from cols group by place having bool_or(is_mended)) as anew
  where report.ctid = anew.place
  returning owner_business_id
)
update directory.businesses set settings_version = nextval('applications.ids') where id in (select owner_business_id from changed);

with changed as (
  update applications.settings
  set value = jsonb_set(value::jsonb, '{filters}', to_jsonb(value ->> 'filters'
    || ' and ((employeeId[0].esicNo != null and employeeId[0].esicNo != "") or esiSalary > 0)'))::json
  where application = 'resources' and setting_type = 'report' and entry_id = 'esicStatutoryReport'
    and value ->> 'filters' = 'payslipStatus == "approved" and month == getCurrentMonth() and year == getCurrentYear()'
  returning owner_business_id
)
update directory.businesses set settings_version = nextval('applications.ids') where id in (select owner_business_id from changed);
