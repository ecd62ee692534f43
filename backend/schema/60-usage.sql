-- What happens in the application, and where its people come from. Written through procedures only.

create table if not exists public.usage_events (
  id bigint generated always as identity primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  at timestamptz not null,
  name text not null,
  source text,
  device text,
  object_type text,
  object_id text,
  props jsonb
);

create index if not exists usage_events_by_user on public.usage_events (user_id, at);

-- The days, in UTC, on which an account did something. They are kept when its events no longer are.
create table if not exists public.active_days (
  user_id uuid not null references auth.users (id) on delete cascade,
  day date not null,
  primary key (user_id, day)
);

-- How many events an account had of each name that are no longer kept.
create table if not exists public.past_events (
  user_id uuid not null references auth.users (id) on delete cascade,
  name text not null,
  n int not null,
  primary key (user_id, name)
);

-- One row per account: the answer to "where did you hear of us" and the first visit's record.
create table if not exists public.account_sources (
  user_id uuid primary key references auth.users (id) on delete cascade,
  source text,
  other text,
  first_touch jsonb,
  saved_at timestamptz not null default now()
);

alter table public.usage_events enable row level security;
alter table public.active_days enable row level security;
alter table public.past_events enable row level security;
alter table public.account_sources enable row level security;
revoke all on public.usage_events, public.active_days, public.past_events, public.account_sources
from public, anon, authenticated;

-- Limits the size of what is stored about an event or a visit. The application never sends anything larger.
create or replace function public.small_json(told jsonb) returns jsonb
language sql immutable set search_path = ''
as $$ select case when length(told::text) <= 2000 then told end $$;

-- A device sends whatever was refused again, and nothing else before that. So impossible values are corrected instead:
-- clocks can be wrong, but no event lies in the future, or before its account was made.
--
-- Of the account's events from before the last 45 days, only the counts are kept. Otherwise the events would soon fill
-- the database, and the administrators' numbers would take longer than hosts allow.
create or replace function public.log_events(p_rows jsonb) returns void
language plpgsql security definer set search_path = ''
as $$
begin
  if jsonb_array_length(p_rows) > 500 then
    raise exception 'At most 500 events at once.';
  end if;
  with logged as (
    insert into public.usage_events (user_id, at, name, source, device, object_type, object_id, props)
    select person.id, least(greatest(event.at, person.created_at), now()), left(name, 80), left(source, 80),
      left(device, 80), left(object_type, 80), left(object_id, 200), public.small_json(props)
    from jsonb_to_recordset(p_rows) as event (
      at timestamptz, name text, source text, device text, object_type text, object_id text, props jsonb
    )
    join auth.users person on person.id = auth.uid()
    returning user_id, at
  )
  insert into public.active_days (user_id, day)
  select distinct user_id, (at at time zone 'utc')::date as day from logged order by day
  on conflict do nothing;

  with past as (
    delete from public.usage_events where user_id = auth.uid() and at <= now() - interval '45 days' returning name
  )
  insert into public.past_events as known (user_id, name, n)
  select auth.uid(), name, count(*) from past group by name order by name
  on conflict (user_id, name) do update set n = known.n + excluded.n;
end;
$$;

-- Removes what was stored before there were these limits.
delete from public.usage_events
where at not between '2000-01-01' and now() + interval '1 day'
  or length(concat(name, source, device, object_type, object_id)) > 520 or length(props::text) > 2000;

-- Adds the days of events that were stored before there was a table for them. It replaces a view.
drop view if exists public.days_used;
insert into public.active_days (user_id, day)
select distinct user_id, (at at time zone 'utc')::date from public.usage_events
on conflict do nothing;

-- Only the first answer is kept.
create or replace function public.save_account_source(p_source text, p_other text, p_first jsonb) returns void
language sql security definer set search_path = ''
as $$
  insert into public.account_sources (user_id, source, other, first_touch)
  values (auth.uid(), left(p_source, 80), left(p_other, 80), public.small_json(p_first))
  on conflict (user_id) do nothing;
$$;

revoke execute on function
  public.small_json(jsonb),
  public.log_events(jsonb),
  public.save_account_source(text, text, jsonb)
from public, anon, authenticated;
grant execute on function public.log_events(jsonb), public.save_account_source(text, text, jsonb)
  to authenticated;
