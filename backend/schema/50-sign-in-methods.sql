-- How an account can sign in, and doing without its password.

create or replace function public.my_sign_in_methods() returns json
language sql stable security definer set search_path = ''
as $$
  select json_build_object(
    'password', coalesce(encrypted_password, '') <> '',
    'google', exists (select from auth.identities where user_id = auth.uid() and provider = 'google')
  )
  from auth.users where id = auth.uid();
$$;

-- Only an account that can still come in through Google loses its password.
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

revoke execute on function public.my_sign_in_methods(), public.remove_my_password() from public, anon;
grant execute on function public.my_sign_in_methods(), public.remove_my_password() to authenticated;
