create schema applications;

create table applications.docs (
  id bigint primary key,              -- alone: every(...) groups by it
  owner_business_id bigint not null,
  type text not null,                 -- the folder's doctype id
  created_by bigint,
  name text,
  txn_date timestamptz,
  attributes jsonb not null default '{}'
);
create index on applications.docs (owner_business_id, type, txn_date);
create index on applications.docs (owner_business_id, type, name);
create index on applications.docs using gin (attributes jsonb_path_ops);

create function vyx_set_date_to_local_timezone(timestamp, text) returns timestamptz
  language sql immutable parallel safe as $$ select $1 at time zone 'UTC' $$;

create function vyx_number(text) returns numeric language sql immutable parallel safe as
  $$ select case when $1 ~ '^\s*[-+]?(\d+\.?\d*|\.\d+)\s*$' then $1::numeric end $$;
