-- What a hosted project already has before its own schema is created: the roles that requests run as, accounts and
-- their sign-ins, and the files of the storage. The second half belongs to the stand-in only.

do $$
begin
  if to_regrole('anon') is null then
    create role anon nologin;
    create role authenticated nologin;
  end if;
  if to_regrole('service_role') is null then
    create role service_role nologin bypassrls;
  end if;
end;
$$;

create schema if not exists auth;
create schema if not exists storage;
create schema if not exists stand_in;
grant usage on schema auth, storage to anon, authenticated, service_role;

-- Some hosts give these roles access to everything new in "public", others to nothing. Here it is nothing, so that the
-- schema has to grant what each role needs.
alter default privileges in schema public revoke all on tables from anon, authenticated;
alter default privileges in schema public revoke all on functions from anon, authenticated;
alter default privileges revoke execute on functions from public;

create or replace function auth.jwt() returns jsonb language sql stable
as $$ select coalesce(nullif(current_setting('request.jwt.claims', true), ''), '{}')::jsonb $$;

create or replace function auth.uid() returns uuid language sql stable
as $$ select (auth.jwt() ->> 'sub')::uuid $$;
grant execute on function auth.jwt(), auth.uid() to public;

create table if not exists auth.users (
  id uuid primary key default gen_random_uuid(),
  email text not null unique,
  encrypted_password text,
  email_confirmed_at timestamptz,
  created_at timestamptz not null default now()
);
alter table auth.users add column if not exists last_sign_in_at timestamptz;

-- One row for each sign-in that has not ended. The tokens that were given out for it are valid for a while longer.
create table if not exists auth.sessions (
  id uuid primary key,
  user_id uuid not null references auth.users (id) on delete cascade
);

-- Services elsewhere with which a person signs in.
create table if not exists auth.identities (
  user_id uuid not null references auth.users (id) on delete cascade,
  provider text not null,
  primary key (user_id, provider)
);

create table if not exists auth.mfa_factors (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  friendly_name text,
  factor_type text not null default 'totp',
  status text not null default 'unverified',
  secret text not null,
  created_at timestamptz not null default now()
);

create table if not exists auth.mfa_challenges (
  id uuid primary key default gen_random_uuid(),
  factor_id uuid not null references auth.mfa_factors (id) on delete cascade,
  created_at timestamptz not null default now()
);

create table if not exists storage.buckets (
  id text primary key,
  name text not null,
  public boolean not null default false,
  file_size_limit bigint
);

create table if not exists storage.objects (
  bucket_id text not null references storage.buckets (id),
  name text not null,
  type text not null,
  cache_control text,
  content bytea not null,
  primary key (bucket_id, name)
);
alter table storage.objects enable row level security;
grant select, insert, update, delete on storage.objects to authenticated;

create or replace function storage.foldername(name text) returns text[] language sql immutable
as $$ select (string_to_array(name, '/'))[:cardinality(string_to_array(name, '/')) - 1] $$;
grant execute on function storage.foldername(text) to public;

-- The tokens with which sessions are renewed. Used ones are kept, to notice when one is used by somebody else, too.
create table if not exists stand_in.refresh_tokens (
  digest text primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  aal text not null,
  method text not null,
  signed_in_at timestamptz not null
);
-- The same for all tokens that come from one sign-in.
alter table stand_in.refresh_tokens add column if not exists session_id uuid;
alter table stand_in.refresh_tokens add column if not exists is_used boolean not null default false;
-- Older data have no sessions yet.
update stand_in.refresh_tokens set session_id = gen_random_uuid() where session_id is null;
insert into auth.sessions select distinct session_id, user_id from stand_in.refresh_tokens on conflict do nothing;

-- The code last e-mailed to an account for each purpose.
create table if not exists stand_in.codes (
  user_id uuid not null references auth.users (id) on delete cascade,
  purpose text not null,
  digest text not null,
  sent_at timestamptz not null,
  primary key (user_id, purpose)
);
alter table stand_in.codes
  -- Who asked for the code, and how often others have tried to use it.
  add column if not exists asked_from text not null default '',
  add column if not exists tries int not null default 0;

-- Codes typed for an authenticator app: how many were wrong since the last right one, and which one that was.
create table if not exists stand_in.factor_tries (
  factor_id uuid primary key references auth.mfa_factors (id) on delete cascade,
  wrong int not null,
  last_at timestamptz not null,
  used_counter int not null
);

-- How many passwords and codes somebody has typed for an account since the last right one.
create table if not exists stand_in.guesses (
  sender text not null,
  email text not null,
  count int not null,
  last_at timestamptz not null,
  primary key (sender, email)
);

create table if not exists stand_in.outbox (
  id bigint generated always as identity primary key,
  sent_at timestamptz not null default now(),
  recipient text not null,
  subject text not null,
  text text not null,
  code text
);
grant usage on schema stand_in to service_role;
grant select, insert, delete on stand_in.outbox to service_role;

create table if not exists stand_in.signing_key (secret text not null);

-- Accounts at Google, each with everything in its calendars and task lists, and what Orvane was allowed to do there.
create table if not exists stand_in.google_accounts (
  address text primary key,
  content jsonb not null,
  granted text not null default ''
);

-- What gives access to an account at Google: short-lived access tokens, and links that renew them and never expire.
create table if not exists stand_in.google_keys (
  digest text primary key,
  address text not null references stand_in.google_accounts (address) on delete cascade,
  scope text not null,
  expires_at timestamptz
);

-- What people and the Assistant have said to each other.
create table if not exists stand_in.assistant_messages (
  id bigint generated always as identity primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  direction text not null,
  body text not null,
  created_at timestamptz not null default now()
);
