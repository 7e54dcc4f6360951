-- Records -------------------------------------------------------------------------------------------------------------

alter table applications.docs             -- type: folder id; in addressbook "accounts" or "team"
  add creation_date timestamptz not null default now(),
  add last_modified timestamptz not null default now(),
  add deleted_at timestamptz;             -- attributes: customFields, overrides, template values without a column
create index on applications.docs (owner_business_id, type, id desc) where deleted_at is null;

create table applications.addressbook (like applications.docs including all);
create index on applications.addressbook ((attributes ->> 'userId')) where type = 'team';  -- the account of a team member
create table applications.media (like applications.docs including all);
create table applications.products (like applications.docs including all);

create sequence applications.ids;         -- for all records, people and businesses

-- Groups and devices are named by their business. A deleted name is taken again by writing over its row.
create table applications.groups (like applications.docs including all);
alter table applications.groups drop constraint groups_pkey;
alter table applications.groups alter id type text, add primary key (owner_business_id, id);
create index on applications.groups (owner_business_id, creation_date desc, id) where deleted_at is null;

create table applications.devices (like applications.docs including all);
alter table applications.devices drop constraint devices_pkey;
alter table applications.devices alter id type text, add primary key (owner_business_id, id);
create index on applications.devices (owner_business_id, creation_date desc, id) where deleted_at is null;

create table applications.notifications (like applications.docs including all);
alter table applications.notifications    -- owner: the business that caused it
  add user_id bigint,                     -- the addressee; none while nobody has proved to own the number
  add mobile text,
  add mobile_country_id integer;
create index on applications.notifications (user_id, id desc) where deleted_at is null;
create index on applications.notifications (mobile_country_id, mobile) where user_id is null;

-- Settings and what belongs to them ----------------------------------------------------------------------------------

create table applications.settings (
  owner_business_id bigint not null,      -- whose tree
  application text not null,              -- "folders", "resources" ...
  setting_type text not null,             -- "folder", "datasource" ...
  business_id bigint not null,            -- whose entry: another business's for a folder that was taken
  entry_id text not null,
  position integer not null default 0,
  value json not null,                    -- json keeps the order of fields and transactions
  primary key (owner_business_id, application, setting_type, business_id, entry_id)
);
create index on applications.settings (business_id, entry_id) where owner_business_id <> business_id;

create table applications.sequences (
  owner_business_id bigint not null,
  id text not null,
  value bigint not null default 0,        -- the last number given
  primary key (owner_business_id, id)
);

create table applications.unique_values (
  owner_business_id bigint not null,
  doctype_id text not null,
  field_id text not null,
  value text not null,
  record_id bigint not null,
  primary key (owner_business_id, doctype_id, field_id, value)
);
create index on applications.unique_values (record_id);

create table applications.offline_requests (
  user_id bigint not null,
  doctype_id text not null,
  req_id text not null,
  record_id text,                         -- what the request stored
  created_at timestamptz not null default now(),
  primary key (user_id, doctype_id, req_id)
);

-- Who signs in -------------------------------------------------------------------------------------------------------

create schema directory;

create table directory.businesses (
  id bigint primary key,
  handle text not null,
  timezone text not null default '+05:30',
  disabled boolean not null default false,
  settings_version bigint not null default 1,
  attributes jsonb not null default '{}',
  created_at timestamptz not null default now()
);
create unique index on directory.businesses (lower(handle));

create table directory.users (            -- the same id as the person's record in "employees"
  id bigint primary key,
  business_id bigint references directory.businesses,
  login_name text,
  password_hash text,
  mobile text,                            -- digits without the country's code
  mobile_country_id integer,
  mobile_verified boolean not null default false,  -- a code sent there came back
  email text,
  disabled boolean not null default false,
  closed_at timestamptz,                  -- for good: it frees the login name
  usettings json not null default '{}',
  created_at timestamptz not null default now()
);
create unique index on directory.users (business_id, lower(login_name)) where closed_at is null;
create unique index on directory.users (mobile_country_id, mobile) where business_id is null and closed_at is null;
create index on directory.users (mobile);

-- Session ids, request ids and the names that tries are counted for are kept as hashes only.
create table directory.sessions (
  id_hash text primary key,
  user_id bigint references directory.users on delete cascade,  -- none: somebody who signs up or has forgotten his password
  expires_at timestamptz not null,
  steps jsonb not null default '{}'       -- what the earlier steps of a sign-up told
);
create index on directory.sessions (user_id);
create index on directory.sessions (expires_at);

create table directory.attempts (
  name_hash text primary key,
  tries integer not null default 0,
  expires_at timestamptz not null
);
create index on directory.attempts (expires_at);

create table directory.app_devices (
  id text primary key,
  session_hash text references directory.sessions on delete set null,  -- whose messages it gets, until he signs out
  push_id text,
  attributes jsonb not null default '{}',
  last_seen timestamptz not null default now()
);
create index on directory.app_devices (session_hash);

create table directory.progress (
  session_hash text not null,
  request_hash text not null,
  percent integer not null,
  reported_at timestamptz not null default now(),
  primary key (session_hash, request_hash)
);
