-- Stands in loops inside of loops, whose work grows with the square of a list. The embedded engine knows no time limit of its own, and
-- serves nobody else meanwhile. Cheap, so that it is asked first; and not volatile, which would keep loops from becoming joins.
create function vyx_in_time(element jsonb) returns boolean language plpgsql stable parallel safe cost 0.0001 as $$
begin
  if clock_timestamp() > statement_timestamp() + interval '5 seconds' then
    raise query_canceled using message = 'canceling statement due to statement timeout';
  end if;
  return true;
end $$;
