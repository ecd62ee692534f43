-- Which sessions may reach what the second sign-in step protects.
--
-- The files of this folder set up a hosted project: run them in the order of their names, as its owner.
-- Each may be run again over an older state of itself.

-- True for a session that has passed the second step, and for every session of an account without one.
create or replace function public.two_step_ok() returns boolean
language sql stable security definer set search_path = ''
as $$
  select coalesce(auth.jwt() ->> 'aal', 'aal1') = 'aal2'
    or not exists (
      select from auth.mfa_factors where user_id = auth.uid() and status = 'verified'
    );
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

revoke execute on function public.two_step_ok(), public.require_two_step() from public, anon, authenticated;
grant execute on function public.two_step_ok() to authenticated;
