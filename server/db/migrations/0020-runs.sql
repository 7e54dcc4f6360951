-- Long work of which a business has only one of a kind at a time, on whatever server.
create table applications.runs (
  owner_business_id bigint not null,
  name text not null,                     -- "payroll", "invoices" ...
  holder text not null unique,            -- who works on it; a run that took over has another one
  seen_at timestamptz not null default now(),
  primary key (owner_business_id, name)
);
