-- The positions that phones sent. Late ones come in as well.
create table applications.fixes (
  employee_id bigint not null,
  time bigint not null,                    -- milliseconds since the epoch, as phones count
  owner_business_id bigint not null,
  latitude float8 not null,
  longitude float8 not null,
  accuracy real,                           -- metres; none where the phone did not say
  speed real,                              -- metres per second
  primary key (employee_id, time)
);

-- Where everybody is now.
create table applications.last_fixes (
  owner_business_id bigint not null,
  employee_id bigint not null,
  time bigint not null,
  latitude float8 not null,
  longitude float8 not null,
  accuracy real,
  online boolean not null,                 -- the phone had a network
  primary key (owner_business_id, employee_id)
);

-- Who is tracked: members of groups that say so. "Enforced" in one group beats "optional" in others.
create view applications.tracked_people as
select e.owner_business_id, e.id as employee_id, c.id as contact_id, g.policy, g.hours,
  g.policy = 'optional' and coalesce(c.is_off, false) as is_off
from applications.docs e
cross join lateral (
  select case when bool_or(policy = 'enforced') then 'enforced' else 'optional' end as policy,
    case when bool_and(hours is not null) then jsonb_agg(hours) end as hours  -- a group without hours means all day
  from (
    select attributes #>> '{customFields,tracking}' as policy,
      nullif(attributes #> '{customFields,trackingTimeRange}', 'null') as hours
    from applications.groups
    where owner_business_id = e.owner_business_id and deleted_at is null and e.attributes #> '{customFields,groups}' ? id
  ) as own_groups
  where policy in ('enforced', 'optional')
  having count(*) > 0
) as g
left join lateral (
  select id, attributes #> '{customFields,gpsUserTrackingEnabled}' = 'false' as is_off
  from applications.addressbook
  where type = 'team' and attributes ->> 'userId' = e.id::text and owner_business_id = e.owner_business_id and deleted_at is null
  order by id limit 1
) as c on true
where e.type = 'employees' and e.deleted_at is null;
