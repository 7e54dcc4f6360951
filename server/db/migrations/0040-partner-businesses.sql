-- A partner is known by the number of his business, not by a handle that somebody else may take.
update applications.docs partner
set attributes = partner.attributes || jsonb_build_object('partnerBusinessId', business.id)
from directory.businesses business
where partner.type = 'partners'
  and lower(business.handle) = lower(trim(partner.attributes #>> '{customFields,bxhandle}'));
