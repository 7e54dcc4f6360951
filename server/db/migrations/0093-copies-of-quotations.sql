-- Only administrators view quotations, but copies that firms have made of this folder are still open to everybody who signs in. These get
-- the same rule, unless a firm has its own. The server knows the rule, and adds it when it starts.
with copies as (
  select owner_business_id, jsonb_agg(jsonb_build_array(entry_id, 'view', 'quotations')) as steps
  from applications.settings
  where application = 'folders' and setting_type = 'folder' and business_id = owner_business_id and entry_id <> 'quotations'
    and value #>> '{txn,edit,txnWorkerHandler}' = 'vyx_quotations_edit' and value #> '{txn,view,permissions}' is null
  group by owner_business_id
)
update directory.businesses
set attributes = jsonb_set(attributes, '{stepsToComplete}', coalesce(attributes -> 'stepsToComplete', '[]') || steps)
from copies where owner_business_id = id;
