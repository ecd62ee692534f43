-- How an account can sign in, how it can give up its password, and how an account can be taken back that nobody wanted.

create or replace function public.my_sign_in_methods() returns json
language sql stable security definer set search_path = ''
as $$
  select json_build_object(
    'password', coalesce(encrypted_password, '') <> '',
    'google', exists (select from auth.identities where user_id = auth.uid() and provider = 'google')
  )
  from auth.users where id = auth.uid();
$$;

-- Only an account that can still sign in with Google can give up its password.
create or replace function public.remove_my_password() returns void
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_two_step();
  if not exists (select from auth.identities where user_id = auth.uid() and provider = 'google') then
    raise exception 'Link Google before you remove the password.';
  end if;
  update auth.users set encrypted_password = null where id = auth.uid();
end;
$$;

-- Hosts make an account for everybody who comes from Google, even for somebody who has chosen a wrong address there.
-- Such an account can be deleted again as long as nobody can miss it: there was no other sign-in than the one that made
-- it, and nothing was begun in it.
create or replace function public.undo_sign_up() returns void
language sql security definer set search_path = ''
as $$
  select public.require_session();
  delete from auth.users made
  where id = auth.uid() and coalesce(encrypted_password, '') = ''
    -- If there was only that sign-in, both times are from the same moment.
    and last_sign_in_at < created_at + interval '2 seconds'
    and not exists (select from public.terms_acceptance where user_id = made.id)
    and not exists (select from public.orvane_store where user_id = made.id);
$$;

revoke execute on function public.my_sign_in_methods(), public.remove_my_password(), public.undo_sign_up()
  from public, anon;
grant execute on function public.my_sign_in_methods(), public.remove_my_password(), public.undo_sign_up()
  to authenticated;
