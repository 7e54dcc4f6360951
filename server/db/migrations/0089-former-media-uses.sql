-- Which folders have named a file of Media and no longer do: an applicant's old police report is for those alone who saw the applicant.
create table applications.former_media_uses (
  owner_business_id bigint not null,
  doctype_id text not null,
  media_id bigint not null,
  primary key (media_id, owner_business_id, doctype_id)
);

-- Of records that were deleted before, the picks tell. Each file is looked up by its number: the database may know nothing yet of how
-- many there are, and would compare all with all.
with picked as materialized (
  select distinct owner_business_id, type, number::bigint as media_id
  from applications.docs, jsonb_path_query(attributes,
    'strict $.customFields.** ? (@.type() == "array")[*] ? (@.type() == "number" && @ == @.floor() && @ > 0 && @ < 1e15)', silent => true) as number
  where deleted_at is not null
)
insert into applications.former_media_uses
select picked.owner_business_id, picked.type, media_id
from picked, lateral (select * from applications.media where id = media_id offset 0) as file
where file.owner_business_id = picked.owner_business_id and file.deleted_at is null;
