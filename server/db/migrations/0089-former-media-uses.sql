-- Which folders have named a file of Media and no longer do: an applicant's old police report is for those alone who saw the applicant.
create table applications.former_media_uses (
  owner_business_id bigint not null,
  doctype_id text not null,
  media_id bigint not null,
  primary key (media_id, owner_business_id, doctype_id)
);

-- Of records that were deleted before, the picks tell.
insert into applications.former_media_uses
select distinct record.owner_business_id, record.type, media.id
from applications.docs as record,
  jsonb_path_query(attributes, 'strict $.customFields.** ? (@.type() == "array")[*] ? (@.type() == "number")', silent => true) as picked
  join applications.media on media.id = picked::numeric
where record.deleted_at is not null and media.owner_business_id = record.owner_business_id and media.deleted_at is null;
