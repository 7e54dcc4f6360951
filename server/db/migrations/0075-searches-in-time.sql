-- Ends a search for which everybody has waited long enough. The embedded engine knows no time limit of its own, and serves nobody else
-- meanwhile. Queries read the clock themselves and call this afterwards: a call for each record would take longer than most searches.
-- Cheap, so that the clock is read before the work that it limits.
create function vyx_too_late(element jsonb) returns boolean language plpgsql parallel safe cost 0.0001 as $$
begin
  raise query_canceled using message = 'canceling statement due to statement timeout';
end $$;
