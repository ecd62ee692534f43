-- The browsers in which a person wants notifications while the application is closed, as their push services describe
-- them.

create table if not exists public.push_subscriptions (
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  endpoint text not null,
  -- The keys with which messages for this browser are encrypted.
  p256dh text not null,
  auth text not null,
  tz text,
  primary key (user_id, endpoint)
);

alter table public.push_subscriptions add column if not exists created_at timestamptz not null default now();

-- Whether an address can be that of a push service. The sender calls whatever address an account has stored, and may be
-- inside a private network. So the address has to be a name on the public internet. Where that name leads is checked by
-- the sender when it connects.
create or replace function public.is_push_address(address text) returns boolean
language sql immutable set search_path = ''
as $$
  select address ~* '^https://([a-z0-9-]+\.)+[a-z]{2,}(:443)?/'
    and address !~* '^https://[^/]*\.(local|localhost|localdomain|internal|intranet|private|lan|home|corp|arpa)[:/]'
    and length(address) < 2000;
$$;

do $$
begin
  if not exists (
    select from pg_constraint where conrelid = 'public.push_subscriptions'::regclass and conname = 'push_service'
  ) then
    delete from public.push_subscriptions where not public.is_push_address(endpoint);
    alter table public.push_subscriptions
      drop constraint if exists push_subscriptions_endpoint_check,
      add constraint push_service check (public.is_push_address(endpoint)),
      add constraint push_keys check (length(concat(p256dh, auth, tz)) < 500);
  end if;
end;
$$;

alter table public.push_subscriptions enable row level security;
revoke all on public.push_subscriptions from public, anon, authenticated;
grant select, insert, update, delete on public.push_subscriptions to authenticated;
grant select, delete on public.push_subscriptions to service_role;

drop policy if exists "own browsers" on public.push_subscriptions;
create policy "own browsers" on public.push_subscriptions for all to authenticated
  using (user_id = (select auth.uid()))
  with check (user_id = (select auth.uid()) and (select public.two_step_ok()));

-- A browser belongs to whoever signed in on it last, because the sign-out of the person before may not have arrived.
-- Everything that a person is told goes to each of their browsers, so only the newest few are kept.
create or replace function public.take_browser() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_session();
  delete from public.push_subscriptions where endpoint = new.endpoint and user_id <> new.user_id;
  delete from public.push_subscriptions where user_id = new.user_id and endpoint in (
    select endpoint from public.push_subscriptions where user_id = new.user_id and endpoint <> new.endpoint
    order by created_at desc, endpoint offset 9
  );
  return new;
end;
$$;

create or replace trigger take_browser before insert on public.push_subscriptions
  for each row execute function public.take_browser();

revoke execute on function public.take_browser(), public.is_push_address(text) from public, anon, authenticated;
-- This is called with the rights of whoever stores a browser.
grant execute on function public.is_push_address(text) to authenticated;
