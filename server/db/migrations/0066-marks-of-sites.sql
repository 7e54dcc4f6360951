-- Sites whose names have no Latin letter or digit were told apart by their order. Stored visits take over the marks that such sites
-- now get from their names, by the present order.
with sites as (
  select partner.id, owner_business_id, at,
    coalesce(nullif(site ->> 'locationCode', ''), case when site -> 'headOffice' = 'true' then 'HQ' else site ->> 'city' end, '') as name
  from applications.docs partner,
    jsonb_array_elements(case jsonb_typeof(attributes #> '{customFields,locationItems}')
      when 'array' then attributes #> '{customFields,locationItems}' end) with ordinality as item (site, at)
  where type = 'partners' and deleted_at is null
), marks as (
  select owner_business_id, id || '__' || case when place > 1 then '__' || place else '' end as before,
    id || '__' || left(md5(convert_to(name, 'UTF8')), 12) || case when same > 1 then '__' || same else '' end as now
  from (
    select *, row_number() over (partition by id order by at) as place, row_number() over (partition by id, name order by at) as same
    from sites where name !~ '[A-Za-z0-9]'
  ) as unnamed
)
update applications.tracks as track
set stays = (
  select jsonb_agg(case when now is null then stay else stay || jsonb_build_object('uid', now) end order by nr)
  from jsonb_array_elements(track.stays) with ordinality as each (stay, nr)
  left join marks on marks.owner_business_id = track.owner_business_id and before = stay ->> 'uid'
)
where exists (
  select from marks where marks.owner_business_id = track.owner_business_id
    and track.stays @> jsonb_build_array(jsonb_build_object('uid', before))
);
