-- Photo attendance shows people by their names, not by their logins, unless a firm has chosen other fields. The order of keys stays: it
-- is that of fields and steps.
with changed as (
  update applications.settings folder
  set value = (
    select json_object_agg(key, case key when 'customField' then (
      select json_object_agg(id, case id when 'employeeId' then (field::jsonb || '{"textFields": {"employeeName": true}, "primaryFilterId": "employeeName"}')::json else field end)
      from json_each(member) as fields (id, field)
    ) else member end) from json_each(folder.value) as members (key, member))
  where application = 'folders' and setting_type = 'folder' and entry_id = 'AV'
    and folder.value::jsonb #> '{customField,employeeId,textFields}' = '{"name": true}'
  returning owner_business_id
)
update directory.businesses set settings_version = nextval('applications.ids') where id in (select owner_business_id from changed);
