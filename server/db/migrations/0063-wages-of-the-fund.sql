-- The fund takes 12 % of "EPF WAGES". Copies of its returns name the basic salary there, and the firm's own loans as money owed to
-- the fund. Columns that a firm has changed stay.
with wages (pension) as (
  values ('if(ceil(epsSalary) * 0.12 < pf + 0.5, epsSalary, floor(epsSalary))')
), mended (header, delivered, expr) as (
  select prefix || header, delivered, expr
  from wages, (values (''), ('ARREAR ')) as files (prefix), lateral (values
    ('EPF WAGES', 'basicSalary', 'if(pf > epsSalary * 0.12 + 0.5, '
      || 'if(ceil(basicSalary + da) * 0.12 < pf + 0.5, ceil(basicSalary + da), pf / 0.12), '
      || 'if(ceil(epsSalary - 0.5) * 0.12 < pf - 0.5, ceil(epsSalary), ' || pension || '))'),
    ('EPS WAGES', 'epsSalary', pension),
    ('EDLI WAGES', 'epsSalary', pension)
  ) as columns (header, delivered, expr)
  union all values ('REFUND OF ADVANCES', 'advance', '0')
), cols as (
  select report.ctid as place, expr is not null as is_mended, at,
    case when expr is null then col else jsonb_set(col, '{expr}', to_jsonb(expr)) end as col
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
