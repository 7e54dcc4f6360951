-- With "Groups" the version before opened to guards each folder that people find or view by the rule of the team, also those that a firm
-- has made itself. These are closed to them again, also in businesses that were started with the folders of such a firm. "Blank", which
-- nobody edits, was opened as well: where it is closed, such a rule is the firm's own and stays.
-- Whoever changes settings on another server meanwhile waits, and reads them anew.
select from directory.businesses order by id for no key update;
with rules (opened) as (
  select 'env.employee.groups contains "team" or env.employee.groups contains "guards"'
), changed as (
  update applications.settings
  set value = replace(value::text, value #>> '{txn}', (
    select json_object_agg(id, case when id in ('view', 'list') then regexp_replace(step::text,
      '("permissions"\s*:\s*"env\.employee\.groups contains \\"team\\") or env\.employee\.groups contains \\"guards\\""', '\1"')::json
      else step end order by place)
    from json_each(value -> 'txn') with ordinality as steps (id, step, place)
  )::text)::json
  from rules
  where application = 'folders' and setting_type = 'folder' and business_id = owner_business_id and entry_id <> 'groups'
    and opened in (value #>> '{txn,view,permissions}', value #>> '{txn,list,permissions}')
    and owner_business_id in (
      select owner_business_id from applications.settings
      where application = 'folders' and setting_type = 'folder' and business_id = owner_business_id and entry_id = 'blank'
        and value #>> '{txn,list,permissions}' = (select opened from rules)
    )
  returning owner_business_id
)
update directory.businesses set settings_version = nextval('applications.ids') where id in (select owner_business_id from changed);
