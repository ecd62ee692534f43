-- The browsers in which a person wants to be reached while the application is closed, as their push services name them.

create table if not exists public.push_subscriptions (
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  endpoint text not null check (endpoint ~ '^https?://' and length(endpoint) < 2000),
  -- What is pushed is encrypted for this browser.
  p256dh text not null,
  auth text not null,
  tz text,
  primary key (user_id, endpoint)
);

alter table public.push_subscriptions enable row level security;
revoke all on public.push_subscriptions from public, anon, authenticated;
grant select, insert, update, delete on public.push_subscriptions to authenticated;

drop policy if exists "own browsers" on public.push_subscriptions;
create policy "own browsers" on public.push_subscriptions for all to authenticated
  using (user_id = (select auth.uid()))
  with check (user_id = (select auth.uid()) and (select public.two_step_ok()));

-- A browser belongs to whoever signed in on it last: the one before may not have been heard when they left.
create or replace function public.take_browser() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  delete from public.push_subscriptions where endpoint = new.endpoint and user_id <> new.user_id;
  return new;
end;
$$;

create or replace trigger take_browser before insert on public.push_subscriptions
  for each row execute function public.take_browser();

revoke execute on function public.take_browser() from public, anon, authenticated;
