-- What went into the stock and out of it, so that the stock of an earlier day can be told from the present one.
create table applications.stock_moves (
  id bigint generated always as identity primary key,
  owner_business_id bigint not null,
  product_id bigint not null,
  moved_on date not null,                 -- the day by the clock of the business
  quantity double precision not null,     -- below 0 for what went out
  doctype_id text not null,               -- the document that moved it
  record_id bigint not null
);
create index on applications.stock_moves (owner_business_id, moved_on, product_id);
