-- Private links through which other calendar programs read a person's tasks.

create table if not exists public.calendar_feeds (
  user_id uuid not null references auth.users (id) on delete cascade,
  -- "all", or the id of a list.
  scope text not null check (length(scope) between 1 and 200),
  -- Only the digest of the secret in the link, so that nobody who reads this table can open a feed.
  digest bytea not null unique,
  created_at timestamptz not null default now(),
  primary key (user_id, scope)
);

-- Only reached through the procedures, and by the server that answers at the links.
alter table public.calendar_feeds enable row level security;
revoke all on public.calendar_feeds from public, anon, authenticated;
grant select on public.calendar_feeds to service_role;

-- Makes the secret of a new link. The previous link for the same scope no longer works.
create or replace function public.calendar_feed_new(p_scope text) returns text
language plpgsql security definer set search_path = ''
as $$
declare
  token text := replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
begin
  perform public.require_two_step();
  insert into public.calendar_feeds (user_id, scope, digest)
  values (auth.uid(), p_scope, sha256(convert_to(token, 'UTF8')))
  on conflict (user_id, scope) do update set digest = excluded.digest, created_at = now();
  return token;
end;
$$;

create or replace function public.calendar_feed_off(p_scope text) returns void
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_two_step();
  delete from public.calendar_feeds where user_id = auth.uid() and scope = p_scope;
end;
$$;

revoke execute on function public.calendar_feed_new(text), public.calendar_feed_off(text)
  from public, anon, authenticated;
grant execute on function public.calendar_feed_new(text), public.calendar_feed_off(text) to authenticated;
