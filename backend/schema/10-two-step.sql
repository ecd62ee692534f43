-- Which sessions may reach what the second sign-in step protects.
--
-- The files of this folder set up a hosted project: run them in the order of their names, as its owner. Each file can
-- be run again on top of an older version of itself.
--
-- Hosts differ in what they grant by themselves. So each file first revokes what is not meant, and then grants
-- everything that is: to "authenticated" what people do on their own devices, to "anon" what strangers may do, and to
-- "service_role" what the application's own server and functions need. The row rules don't apply to "service_role".

grant usage on schema public to anon, authenticated, service_role;

-- The authenticator apps whose codes are asked for. An app only becomes one of them when a device has come back with
-- the session that its first code gave. If that answer was lost, the person was told that it failed, and may have
-- deleted the entry in the app. Asking for its codes would then lock them out.
do $$
begin
  if to_regclass('public.authenticators_in_force') is null then
    create table public.authenticators_in_force (
      factor_id uuid primary key references auth.mfa_factors (id) on delete cascade,
      user_id uuid not null references auth.users (id) on delete cascade
    );
    insert into public.authenticators_in_force select id, user_id from auth.mfa_factors where status = 'verified';
  end if;
end;
$$;
create index if not exists authenticators_in_force_by_user on public.authenticators_in_force (user_id);
alter table public.authenticators_in_force enable row level security;
revoke all on public.authenticators_in_force from public, anon, authenticated;

-- True for a session that has passed the second step, and for every session of an account without one.
create or replace function public.two_step_ok() returns boolean
language sql stable security definer set search_path = ''
as $$
  select coalesce(auth.jwt() ->> 'aal', 'aal1') = 'aal2'
    or not exists (select from public.authenticators_in_force where user_id = auth.uid());
$$;

-- Refuses a session that has ended by a sign-out or a new password. Its token stays valid for up to an hour, and must
-- not be enough to get access that lasts longer. This is no part of the row rules: a plan that they hide would look
-- like an account without one. The answer has the status 401, after which a device finds out that it was signed out.
create or replace function public.require_session() returns void
language plpgsql stable security definer set search_path = ''
as $$
begin
  if auth.uid() is not null and not exists (
    select from auth.sessions where id = (auth.jwt() ->> 'session_id')::uuid and user_id = auth.uid()
  ) then
    raise exception 'This session has ended. Sign in again.' using errcode = 'PT401';
  end if;
end;
$$;

-- For a session that has passed the second step, puts the authenticator apps of the account in force. For any other
-- session, removes the apps that were never put in force. Returns whether the account has a second step now.
create or replace function public.settle_two_step() returns boolean
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_session();
  if auth.jwt() ->> 'aal' = 'aal2' then
    insert into public.authenticators_in_force
    select id, user_id from auth.mfa_factors where user_id = auth.uid() and status = 'verified'
    on conflict do nothing;
  elsif public.two_step_ok() then
    delete from auth.mfa_factors where user_id = auth.uid() and status = 'verified';
  end if;
  return exists (select from public.authenticators_in_force where user_id = auth.uid());
end;
$$;

-- For procedures that the row rules don't limit.
create or replace function public.require_two_step() returns void
language plpgsql stable set search_path = ''
as $$
begin
  perform public.require_session();
  if not public.two_step_ok() then
    raise exception 'Enter the code from your authenticator app first.' using errcode = '42501';
  end if;
end;
$$;

revoke execute on function
  public.two_step_ok(), public.settle_two_step(), public.require_session(), public.require_two_step()
from public, anon, authenticated;
grant execute on function public.two_step_ok(), public.settle_two_step(), public.require_session() to authenticated;
