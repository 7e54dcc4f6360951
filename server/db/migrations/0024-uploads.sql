-- Uploaded spreadsheets, for the page that waits for the result and for taking them back.
create table applications.uploads (
  id bigint primary key,                  -- its record in "Upload Data"
  owner_business_id bigint not null,
  doctype_id text not null,               -- the folder that it fills
  total integer not null,                 -- lines in the workbook
  ended boolean not null default false,
  error text,                             -- why it ended before its last line
  forgotten text[] not null default '{}'  -- "total" and "lines", once the page does not ask for them any more
);
create index on applications.uploads (owner_business_id, id desc);

create table applications.upload_lines (
  upload_id bigint not null references applications.uploads,
  line integer not null,                  -- the row as spreadsheet programs count it
  content_hash text not null,             -- of the whole line but its passwords
  message text not null,
  record_id bigint,                       -- what was made of it
  stored_at timestamptz,                  -- when; a record that was modified later stays when the upload is taken back
  primary key (upload_id, line)
);
create index on applications.upload_lines (content_hash) where record_id is not null;
