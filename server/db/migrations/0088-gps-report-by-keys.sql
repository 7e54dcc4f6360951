-- Who has no pointer scrolls the wide table of the report "GPS Attendance Report" by keys, wherever a firm has left its frame as it came.
with wide (former, anew) as (values (
  '<div style="overflow-x: auto; margin-bottom: 16px;">',
  '<div tabindex="0" style="overflow-x: auto; margin-bottom: 16px;">'
)), changed as (
  update applications.settings
  set value = jsonb_set(value::jsonb, '{displayProperties,bodyTemplate}',
    to_jsonb(replace(value #>> '{displayProperties,bodyTemplate}', former, anew)))::json
  from wide
  where application = 'resources' and setting_type = 'report' and entry_id = 'gpsAttendance'
    and strpos(value #>> '{displayProperties,bodyTemplate}', former) > 0
  returning owner_business_id
)
update directory.businesses set settings_version = nextval('applications.ids') where id in (select owner_business_id from changed);
