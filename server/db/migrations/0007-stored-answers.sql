-- What a rule decided was stored as a text in text fields, and a product's stock began anew with each edit.
update applications.docs set attributes = jsonb_set(attributes, '{customFields,rowCreated}', 'true')
where type = 'products' and attributes #> '{customFields,rowCreated}' = '"true"';

-- A device that was entered without a type is a tracker.
update applications.devices set attributes = jsonb_set(attributes, '{type}', '"gpstracker"') where attributes -> 'type' is null;
