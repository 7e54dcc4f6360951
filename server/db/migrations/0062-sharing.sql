-- Which businesses share a folder: the owner has the other one as a partner, whose groups get something of it.
-- `isSharedWith` asks the same of a folder that was read.
create view applications.sharing as
select owner_id, partner_id from (
  select owner_business_id as owner_id, vyx_number(attributes ->> 'partnerBusinessId')::bigint as partner_id,
    coalesce(attributes #> '{customFields,groups}', '[]') as groups
  from applications.docs
  where type = 'partners' and deleted_at is null
) as partner
where partner_id is not null and exists (
  select from applications.settings as folder, jsonb_path_query(folder.value::jsonb, '$.txn.*') as txn
  where folder.owner_business_id = owner_id and folder.business_id = owner_id
    and folder.application = 'folders' and folder.setting_type = 'folder'
    and case when jsonb_path_exists(txn, '$.sharedGroups[*] ? (@ != null)')
      then exists (select from jsonb_path_query(txn, '$.sharedGroups[*]') as shared where groups @> shared)
      else txn ->> 'sharedPermissions' ~ '\S' end
);

-- A record opens the files that it names, also those of another business. Between two that have parted this is right, and
-- otherwise somebody has read what was not meant for him. Whoever runs the server can tell: the warnings come into its log.
do $$
declare
  used record;
begin
  for used in
    select owner_business_id as owner, doctype_id as folder, record_id as record, media_id as media, file.business_id as other
    from applications.media_uses join applications.files as file using (media_id)
    where file.business_id <> owner_business_id and (owner_business_id, file.business_id) not in
      (select owner_id, partner_id from applications.sharing union all select partner_id, owner_id from applications.sharing)
    order by 1, 2, 3, 4
  loop
    raise warning 'Business % opens file % of business %, with which it shares no folder, by its record % in "%".',
      used.owner, used.media, used.other, used.record, used.folder;
  end loop;
end $$;
