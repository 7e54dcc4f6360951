-- Guards count as "team" no longer. Where a firm lets its team show itself by photos, they are named beside it and go on. The step is
-- changed as a text: the order of keys is that of fields and steps.
with changed as (
  update applications.settings
  set value = replace(value::text, value #>> '{txn,create}', regexp_replace(value #>> '{txn,create}',
    '(env\.employee\.groups|envGroups)\s+contains\s+\\"team\\"', '(\& or \1 contains \\"guards\\")', 'g'))::json
  where application = 'folders' and setting_type = 'folder' and business_id = owner_business_id and entry_id in ('AV', 'photoevidence')
    and value #>> '{txn,create,permissions}' ~ '"team"' and value #>> '{txn,create,permissions}' !~ '"guards"'
  returning owner_business_id
)
update directory.businesses set settings_version = nextval('applications.ids') where id in (select owner_business_id from changed);
