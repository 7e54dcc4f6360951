-- An invoice that was corrected to another customer still held the sites and rates that the first one had agreed on. Who is billed now may
-- see the invoice.
update applications.docs set attributes = attributes #- '{customFields,invContractItems}'
where type = 'invoices' and attributes ? 'firstParties' and attributes -> 'customFields' ? 'invContractItems';
