-- Lists by name read their page from the index. The small letters decide, as in the lists.
drop index applications.docs_owner_business_id_type_name_idx;
create index on applications.docs (owner_business_id, type, lower(name), id) where deleted_at is null;
