-- Which sessions may reach what the second sign-in step protects.
--
-- The files of this folder set up a hosted project: run them in the order of their names, as its owner.
-- Each may be run again over an older state of itself.
--
-- Hosts differ in what they open by themselves. So each file takes away what is not meant, and grants all that is: to
-- "authenticated" what people do with their own devices, to "anon" what strangers may, and to "service_role" what the
-- application's own server and functions need. The row rules do not hold for the last.

grant usage on schema public to anon, authenticated, service_role;

-- The authenticator apps whose codes are asked for. An app is one of them only once a device has come back with the
-- session that its first code gave. Where that answer was lost, the person was told that it failed, and may have
-- deleted the entry in the app: asking for its codes would lock them out.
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

-- Puts the authenticator apps of a session that has passed the second step in force. For one that has not, it takes
-- away those that never came to be. Tells whether the account has a second step now.
create or replace function public.settle_two_step() returns boolean
language plpgsql security definer set search_path = ''
as $$
begin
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

-- For procedures that act past the row rules.
create or replace function public.require_two_step() returns void
language plpgsql stable set search_path = ''
as $$
begin
  if not public.two_step_ok() then
    raise exception 'Enter the code from your authenticator app first.' using errcode = '42501';
  end if;
end;
$$;

revoke execute on function public.two_step_ok(), public.settle_two_step(), public.require_two_step()
  from public, anon, authenticated;
grant execute on function public.two_step_ok(), public.settle_two_step() to authenticated;
