-- The whole plan of one person, one row per account.

create table if not exists public.orvane_store (
  user_id uuid primary key default auth.uid() references auth.users (id) on delete cascade,
  -- Writers only change the row if it still has the revision that they have read.
  rev bigint not null default 0,
  -- Stored as the text that was sent, because the plan is hardly ever searched here, only returned.
  doc json not null,
  device text,
  updated_at timestamptz not null default now()
);

-- A write that sets no time of its own gets the present time.
create or replace function public.stamp_plan() returns trigger
language plpgsql set search_path = ''
as $$
begin
  if new.updated_at = old.updated_at then
    new.updated_at := now();
  end if;
  return new;
end;
$$;

create or replace trigger stamp_plan before update on public.orvane_store
  for each row execute function public.stamp_plan();

alter table public.orvane_store enable row level security;
revoke all on public.orvane_store from public, anon, authenticated;
grant select, insert, update on public.orvane_store to authenticated;
-- Private links show tasks of the plan, and AI apps change it.
grant select, update on public.orvane_store to service_role;

drop policy if exists "own plan after both steps" on public.orvane_store;
create policy "own plan after both steps" on public.orvane_store for all to authenticated
  using (user_id = (select auth.uid()) and (select public.two_step_ok()))
  with check (user_id = (select auth.uid()) and (select public.two_step_ok()));
