-- Their content lies in the folder for files.
create table applications.files (
  id text primary key,
  business_id bigint not null,
  name text not null,
  type text not null,
  size bigint not null,
  created_at timestamptz not null default now(),
  media_id bigint unique,                 -- by which records name an uploaded file; none for what the server made
  uploaded_by bigint,
  location jsonb,                         -- where a photo was taken
  check_at timestamptz default now() + interval '7 days'  -- when it goes, unless something names it; none while a record does
);
create index on applications.files (check_at) where check_at is not null;

-- Addresses that open a file without signing in. Their keys are kept as hashes only.
create table applications.file_links (
  key_hash text primary key,
  file_id text not null references applications.files on delete cascade,
  ends_at timestamptz not null
);
create index on applications.file_links (file_id);
create index on applications.file_links (ends_at);

create table applications.media_uses (     -- which records name an uploaded file
  owner_business_id bigint not null,
  doctype_id text not null,
  record_id text not null,
  media_id bigint not null,
  primary key (owner_business_id, doctype_id, record_id, media_id)
);
create index on applications.media_uses (media_id);

create table applications.tidying (
  job text primary key,
  ran_at timestamptz not null default now()
);
