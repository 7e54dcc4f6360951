-- Photo attendance shows people by their names, not by their logins, unless a firm has chosen other fields.
with changed as (
  update applications.settings folder
  set value = jsonb_set(folder.value::jsonb, '{customField,employeeId}', folder.value::jsonb #> '{customField,employeeId}'
    || '{"textFields": {"employeeName": true}, "primaryFilterId": "employeeName"}')::json
  where application = 'folders' and setting_type = 'folder' and entry_id = 'AV'
    and folder.value::jsonb #> '{customField,employeeId,textFields}' = '{"name": true}'
  returning owner_business_id
)
update directory.businesses set settings_version = nextval('applications.ids') where id in (select owner_business_id from changed);
