-- The ways of earlier days. The hourly tidying packs the positions of each person and day into one row.
create table applications.tracks (
  employee_id bigint not null,
  day integer not null,                    -- business days since 1970
  owner_business_id bigint not null,
  fixes bytea not null,
  count integer not null,
  kms real not null,
  driving_time bigint not null,            -- milliseconds
  stays jsonb not null,                    -- [{"uid", "from", "to"}]: visits at sites
  primary key (employee_id, day)
);
create index on applications.tracks (owner_business_id, day);
create index on applications.fixes (owner_business_id, time);
