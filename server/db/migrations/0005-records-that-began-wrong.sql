-- Purchase and stock documents without a type hold nothing but a name and a date, and nobody could change or delete them.
update applications.docs set deleted_at = now()
where deleted_at is null
  and (type = 'purchase' and attributes #> '{customFields,purchaseType}' is null
    or type = 'inventoryAdjustments' and attributes #> '{customFields,adjustmentType}' is null);

-- Who is deployed under a contract works for its customer.
update applications.docs deployed
set attributes = jsonb_set(deployed.attributes, '{customFields,customerId}', contract.attributes #> '{customFields,customerId}')
from applications.docs contract
where deployed.type in ('allocation', 'attendance') and deployed.attributes #> '{customFields,customerId}' is null
  and contract.id = vyx_number(deployed.attributes #>> '{customFields,contractId,0}')
  and contract.type = 'contracts' and contract.owner_business_id = deployed.owner_business_id
  and contract.attributes #> '{customFields,customerId}' is not null;

-- The types are required now, in the folders of every business. The server knows the new rules, and adds them when it starts.
update directory.businesses set attributes = attributes ||
  '{"fieldsToComplete": [["purchase", "purchaseType"], ["inventoryAdjustments", "adjustmentType"]]}';
