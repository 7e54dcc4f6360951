-- With "Groups" the version before opened to guards each folder that people find or view by the rule of the team, also those that a firm
-- has made itself. These are closed to them again. Firms that are newer than that change, or still wait for it, have such a rule from
-- themselves and keep it.
-- Whoever changes settings on another server meanwhile waits, and reads them anew.
select from directory.businesses order by id for no key update;
with rules (opened, former) as (
  select '"env.employee.groups contains \"team\" or env.employee.groups contains \"guards\""', '"env.employee.groups contains \"team\""'
), changed as (
  update applications.settings
  set value = replace(value::text, value #>> '{txn}', (
    select json_object_agg(id, case when id in ('view', 'list') then replace(step::text, opened, former)::json else step end order by place)
    from json_each(value -> 'txn') with ordinality as steps (id, step, place)
  )::text)::json
  from rules
  where application = 'folders' and setting_type = 'folder' and business_id = owner_business_id and entry_id <> 'groups'
    and opened in ((value #> '{txn,view,permissions}')::text, (value #> '{txn,list,permissions}')::text)
    and owner_business_id in (
      select id from directory.businesses
      where created_at < (select applied_at from migrations where name = '0091-groups-of-guards')
        and not coalesce(attributes -> 'textsToRenew' @> '[["groups", "txn.view.permissions"]]', false)
    )
  returning owner_business_id
)
update directory.businesses set settings_version = nextval('applications.ids') where id in (select owner_business_id from changed);
