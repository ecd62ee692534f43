-- What a phone does while the application is closed. It is reached through its push token. It also records presses on
-- notifications and notes edited on widgets, which the application claims when it opens.

create table if not exists public.push_devices (
  token text primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  platform text not null,
  registered_at timestamptz not null default now()
);

-- A phone without a session identifies itself by a token that it was given once. Only the token's digest is stored.
create table if not exists public.press_devices (
  digest bytea primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  registered_at timestamptz not null default now()
);

alter table public.press_devices
  -- The sign-in on the phone that asked for the token.
  add column if not exists session_id uuid;
create index if not exists press_devices_by_user on public.press_devices (user_id);

-- Replaced by a look at the session itself.
drop table if exists public.password_changes;

create table if not exists public.reminder_presses (
  id bigint generated always as identity primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  action text not null,
  kind text not null,
  object_id text not null,
  pressed_at timestamptz not null
);

create table if not exists public.note_edits (
  id bigint generated always as identity primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  note_id text not null,
  title text,
  body text,
  -- The text that the phone showed when the edit began.
  base text,
  edited_at timestamptz not null
);

-- How many of both there were on each day. The rows themselves are deleted once they are claimed.
create table if not exists public.phone_use (
  user_id uuid not null references auth.users (id) on delete cascade,
  day date not null default (now() at time zone 'utc')::date,
  presses int not null,
  note_edits int not null,
  primary key (user_id, day)
);

create index if not exists reminder_presses_by_user on public.reminder_presses (user_id);
create index if not exists note_edits_by_user on public.note_edits (user_id);

alter table public.push_devices enable row level security;
alter table public.press_devices enable row level security;
alter table public.reminder_presses enable row level security;
alter table public.note_edits enable row level security;
alter table public.phone_use enable row level security;
revoke all on
  public.push_devices, public.press_devices, public.reminder_presses, public.note_edits, public.phone_use
from public, anon, authenticated;

-- Whoever signs out on a phone is no longer reached there.
grant select, delete on public.push_devices to authenticated;
grant select, delete on public.push_devices to service_role;
drop policy if exists "own phones" on public.push_devices;
create policy "own phones" on public.push_devices for all to authenticated
  using (user_id = (select auth.uid()) and (select public.two_step_ok()));

-- A phone belongs to whoever signed in on it last.
create or replace function public.register_push_device(p_token text, p_platform text) returns void
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_two_step();
  insert into public.push_devices (token, user_id, platform) values (p_token, auth.uid(), p_platform)
  on conflict (token) do update
    set user_id = excluded.user_id, platform = excluded.platform, registered_at = now();
  -- Everything that a person is told goes to each of their phones, so only the newest ones are kept.
  delete from public.push_devices where token in (
    select token from public.push_devices where user_id = auth.uid() order by registered_at desc, token offset 10
  );
end;
$$;

create or replace function public.register_press_device() returns text
language plpgsql security definer set search_path = ''
as $$
declare
  token text := replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
  session uuid := (auth.jwt() ->> 'session_id')::uuid;
begin
  perform public.require_two_step();
  -- A phone asks for another token whenever the application is opened. If the answer is lost, it goes on with an
  -- earlier one, so some of these are kept.
  delete from public.press_devices where digest in (
    select digest from public.press_devices where user_id = auth.uid() and session_id = session
    order by registered_at desc offset 4
  );
  insert into public.press_devices (digest, user_id, session_id)
  values (sha256(convert_to(token, 'UTF8')), auth.uid(), session);
  return token;
end;
$$;

-- When a person signs out on a phone, the phone can no longer do anything for them.
create or replace function public.forget_press_device() returns void
language sql security definer set search_path = ''
as $$
  delete from public.press_devices
  where user_id = auth.uid() and session_id = (auth.jwt() ->> 'session_id')::uuid;
$$;

-- A person who secures their account again may no longer have all their phones, so all tokens end. Phones on which they
-- are still signed in ask for another one when the application is next opened there.
create or replace function public.end_press_devices() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  if tg_table_name = 'users' then
    delete from public.press_devices where user_id = new.id;
  else
    delete from public.press_devices where user_id = new.user_id;
  end if;
  return null;
end;
$$;

create or replace trigger end_press_devices after update on auth.users for each row
  when (old.encrypted_password is distinct from new.encrypted_password)
  execute function public.end_press_devices();
create or replace trigger end_press_devices after insert on public.authenticators_in_force
  for each row execute function public.end_press_devices();

create or replace function public.press_device_owner(p_token text) returns uuid
language plpgsql stable security definer set search_path = ''
as $$
declare
  owner uuid := (select user_id from public.press_devices where digest = sha256(convert_to(p_token, 'UTF8')));
begin
  if owner is null then
    raise exception 'This phone is not registered.' using errcode = '42501';
  end if;
  return owner;
end;
$$;

create or replace function public.count_phone_use() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  insert into public.phone_use as known (user_id, presses, note_edits)
  values (new.user_id, (tg_table_name = 'reminder_presses')::int, (tg_table_name = 'note_edits')::int)
  on conflict (user_id, day) do update
    set presses = known.presses + excluded.presses, note_edits = known.note_edits + excluded.note_edits;
  return null;
end;
$$;
create or replace trigger count_phone_use after insert on public.reminder_presses
  for each row execute function public.count_phone_use();
create or replace trigger count_phone_use after insert on public.note_edits
  for each row execute function public.count_phone_use();

-- Limits a time to what a wrong clock can explain, and to what every device can read.
create or replace function public.likely_time(told timestamptz) returns timestamptz
language sql stable set search_path = ''
as $$ select least(greatest(told, now() - interval '10 years'), now() + interval '1 day') $$;

create or replace function public.record_reminder_press(
  p_token text, p_action text, p_kind text, p_object_id text, p_pressed_at timestamptz
) returns void
language plpgsql security definer set search_path = ''
as $$
declare
  owner uuid := public.press_device_owner(p_token);
begin
  if length(concat(p_action, p_kind, p_object_id)) > 1000
    or (select count(*) from public.reminder_presses where user_id = owner) >= 5000
  then
    raise exception 'This is more than anybody presses.' using errcode = '22001';
  end if;
  insert into public.reminder_presses (user_id, action, kind, object_id, pressed_at)
  values (owner, p_action, p_kind, p_object_id, public.likely_time(p_pressed_at));
end;
$$;

create or replace function public.record_note_edit(
  p_token text, p_note_id text, p_title text, p_body text, p_base text, p_edited_at timestamptz
) returns void
language plpgsql security definer set search_path = ''
as $$
declare
  owner uuid := public.press_device_owner(p_token);
begin
  -- Phones only get the beginning of a long note. All edits are handed out at once when the application opens, so there
  -- is a limit for them together.
  if length(concat(p_note_id, p_title, p_body, p_base)) > 200000 or (
    select sum(1000 + length(concat(note_id, title, body, base))) from public.note_edits where user_id = owner
  ) > 5000000 then
    raise exception 'This is more than a widget holds.' using errcode = '22001';
  end if;
  insert into public.note_edits (user_id, note_id, title, body, base, edited_at)
  values (owner, p_note_id, p_title, p_body, p_base, public.likely_time(p_edited_at));
end;
$$;

-- Claiming deletes the rows, so each of them is handed out once, to whichever device asks first. That may be one that
-- knows only the account's plan. So what is about something that was made on a phone without a network waits until the
-- phone has sent it, or for a month in case that never happens. Hosts send at most 1,000 rows at a time, and the rest
-- stays for the next claim.
create or replace function public.claim_reminder_presses()
returns table (action text, kind text, object_id text, pressed_at timestamptz)
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_two_step();
  return query with plan as materialized (
    select doc::text as words from public.orvane_store where user_id = auth.uid()
  ), claimed as (
    delete from public.reminder_presses where id in (
      select press.id from public.reminder_presses press where press.user_id = auth.uid()
        and (press.pressed_at < now() - interval '1 month' or strpos((select words from plan), press.object_id) > 0)
      order by press.pressed_at, press.id limit 1000
    ) returning *
  )
  select c.action, c.kind, c.object_id, c.pressed_at from claimed c order by c.pressed_at, c.id;
end;
$$;

create or replace function public.claim_note_edits()
returns table (note_id text, title text, body text, base text, edited_at timestamptz)
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_two_step();
  return query with plan as materialized (
    select doc::text as words from public.orvane_store where user_id = auth.uid()
  ), claimed as (
    delete from public.note_edits where id in (
      select edit.id from public.note_edits edit where edit.user_id = auth.uid()
        and (edit.edited_at < now() - interval '1 month' or strpos((select words from plan), edit.note_id) > 0)
      order by edit.edited_at, edit.id limit 1000
    ) returning *
  )
  select c.note_id, c.title, c.body, c.base, c.edited_at from claimed c order by c.edited_at, c.id;
end;
$$;

revoke execute on function
  public.register_push_device(text, text),
  public.register_press_device(),
  public.forget_press_device(),
  public.end_press_devices(),
  public.press_device_owner(text),
  public.count_phone_use(),
  public.likely_time(timestamptz),
  public.record_reminder_press(text, text, text, text, timestamptz),
  public.record_note_edit(text, text, text, text, text, timestamptz),
  public.claim_reminder_presses(),
  public.claim_note_edits()
from public, anon, authenticated;
grant execute on function
  public.register_push_device(text, text),
  public.register_press_device(),
  public.forget_press_device(),
  public.claim_reminder_presses(),
  public.claim_note_edits()
to authenticated;
grant execute on function
  public.record_reminder_press(text, text, text, text, timestamptz),
  public.record_note_edit(text, text, text, text, text, timestamptz)
to anon, authenticated;
