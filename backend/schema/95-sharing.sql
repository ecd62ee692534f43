-- Lists, notebooks and views that people share: who is on them, and what each person may do. The owner's plan stays the
-- authoritative copy of what is shared. `shared_records` holds what the others see of it and change.

create table if not exists public.shares (
  id uuid primary key default gen_random_uuid(),
  owner_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  owner_email text default auth.jwt() ->> 'email',
  kind text not null default 'board' check (kind = 'board'),
  board_kind text not null default 'list' check (board_kind in ('list', 'goal', 'project', 'notebook', 'view')),
  -- What is shared, by its id in the owner's plan.
  object_id text not null,
  name text not null default '',
  -- How it is built: columns, look, texts.
  meta jsonb not null default '{}' check (jsonb_typeof(meta) = 'object'),
  notify_completed boolean not null default false,
  created_at timestamptz not null default now()
);
-- Writers only change the description of a share if it still has the revision that they have read.
alter table public.shares add column if not exists rev bigint not null default 1;
-- A second share of the same thing would not be shown anywhere, and could not be ended.
create unique index if not exists shares_once on public.shares (owner_id, board_kind, object_id);

create table if not exists public.share_members (
  id uuid primary key default gen_random_uuid(),
  share_id uuid not null references public.shares (id) on delete cascade,
  -- Empty until the person has accepted. `share_invitees` tells for whom an invitation is meant.
  user_id uuid references auth.users (id) on delete cascade,
  email text not null check (email = lower(email) and email ~ '^[^\s@]+@[^\s@]+\.[^\s@]+$'),
  role text not null check (role in ('coowner', 'participant', 'viewer')),
  -- Where the person's rights differ from those of the role: {"edit": true}.
  perms jsonb not null default '{}' check (jsonb_typeof(perms) = 'object'),
  status text not null default 'invited' check (status in ('invited', 'active', 'declined', 'left', 'removed')),
  emailed_at timestamptz,
  created_at timestamptz not null default now(),
  unique (share_id, email)
);
-- Who invited them: the owner, or somebody who manages the share with the owner.
alter table public.share_members add column if not exists invited_by uuid default auth.uid()
  references auth.users (id) on delete set null;
create index if not exists share_members_by_user on public.share_members (user_id);
create index if not exists share_members_unclaimed on public.share_members (email) where user_id is null;

-- The people who turned out to own the invited addresses. The sender of an invitation only learns this when it is
-- accepted, not from the member's row. Otherwise, anybody could find out who has an account, and when they last used
-- it.
do $$
begin
  if to_regclass('public.share_invitees') is null then
    create table public.share_invitees (
      member_id uuid primary key references public.share_members (id) on delete cascade,
      user_id uuid not null references auth.users (id) on delete cascade
    );
    insert into public.share_invitees select id, user_id from public.share_members where user_id is not null;
    update public.share_members set user_id = null where status in ('invited', 'declined') and user_id is not null;
  end if;
end;
$$;
create index if not exists share_invitees_by_user on public.share_invitees (user_id);
alter table public.share_invitees enable row level security;
revoke all on public.share_invitees from public, anon, authenticated;

create or replace function public.member_rights(role text, perms jsonb) returns text[]
language sql immutable set search_path = ''
as $$
  select array_agg(name) from (values
    ('see', true, true), ('complete', true, false), ('create', true, false),
    ('edit', false, false), ('delete', false, false), ('copy', true, true)
  ) allowed (name, participant, viewer)
  where case
    when role = 'coowner' then true
    when jsonb_typeof(perms -> name) = 'boolean' then (perms -> name)::boolean
    else case role when 'participant' then participant when 'viewer' then viewer end
  end
$$;

-- The shares that the caller owns or has joined, with what they may do there. Whoever manages a share can change its
-- look and its people.
create or replace function public.my_shares() returns table (id uuid, owns boolean, manages boolean, rights text[])
language sql stable security definer set search_path = ''
as $$
  select share.id, true, true, public.member_rights('coowner', '{}')
  from public.shares share where share.owner_id = auth.uid() and public.two_step_ok()
  union all
  select member.share_id, false, member.role = 'coowner', public.member_rights(member.role, member.perms)
  from public.share_members member
  where member.user_id = auth.uid() and member.status = 'active' and public.two_step_ok();
$$;

alter table public.shares enable row level security;
revoke all on public.shares from public, anon, authenticated;
grant select, delete,
  insert (kind, board_kind, object_id, name, meta),
  update (kind, board_kind, object_id, name, meta, notify_completed)
on public.shares to authenticated;

drop policy if exists "seen by its people and who is invited" on public.shares;
drop policy if exists "seen by its people" on public.shares;
create policy "seen by its people" on public.shares for select to authenticated
  using ((select public.two_step_ok()) and (
    owner_id = (select auth.uid())
    or id in (select share_id from public.share_members where user_id = (select auth.uid()) and status = 'active')
  ));
drop policy if exists "made by its owner" on public.shares;
create policy "made by its owner" on public.shares for insert to authenticated
  with check (owner_id = (select auth.uid()) and (select public.two_step_ok()));
drop policy if exists "changed by who manages it" on public.shares;
create policy "changed by who manages it" on public.shares for update to authenticated
  using (id in (select id from public.my_shares() where manages));
drop policy if exists "ended by its owner" on public.shares;
create policy "ended by its owner" on public.shares for delete to authenticated
  using (owner_id = (select auth.uid()) and (select public.two_step_ok()));

alter table public.share_members enable row level security;
revoke all on public.share_members from public, anon, authenticated;
grant select, delete,
  insert (share_id, email, role, perms),
  update (role, perms, status, emailed_at)
on public.share_members to authenticated;

-- Only those who manage the people of a share may see who was invited, who declined and who left.
drop policy if exists "own row, and those of one's company" on public.share_members;
create policy "own row, and those of one's company" on public.share_members for select to authenticated
  using ((select public.two_step_ok()) and (
    user_id = (select auth.uid())
    or status = 'active' and share_id in (select id from public.my_shares())
    or share_id in (select id from public.my_shares() where manages)
  ));
drop policy if exists "invited by who manages the share" on public.share_members;
create policy "invited by who manages the share" on public.share_members for insert to authenticated
  with check (share_id in (select id from public.my_shares() where manages));
drop policy if exists "changed by the person or who manages the share" on public.share_members;
create policy "changed by the person or who manages the share" on public.share_members for update to authenticated
  using ((select public.two_step_ok()) and (
    user_id = (select auth.uid()) or share_id in (select id from public.my_shares() where manages)
  ));
drop policy if exists "removed by who manages the share" on public.share_members;
create policy "removed by who manages the share" on public.share_members for delete to authenticated
  using (share_id in (select id from public.my_shares() where manages));

-- Whether others can load some data: there must not be too much of it, and it must not be nested too deeply.
create or replace function public.can_be_taken_in(data jsonb) returns boolean
language sql stable set search_path = ''
as $$
  select case
    when pg_column_size(data) > 1000000 or data @? '$.**{50}' then false
    -- A few characters can stand for a number with very many digits.
    when exists (
      select from jsonb_path_query(data, 'strict $.** ? (@.type() == "number")') number where length(number::text) > 400
    ) then false
    else octet_length(data::text) <= 1000000
  end;
$$;

-- Somebody who manages a share with its owner can arrange it, and name the people to whom tasks can be given.
-- Everything else in its description comes from the owner's plan. The plan takes over what is changed here, so it has
-- to be able to hold it.
create or replace function public.check_share_change() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  arranged jsonb := '{}';
  part text;
begin
  new.name := left(new.name, 200);
  -- With very many columns, the page of a member would freeze, and they could not even leave.
  if (tg_op = 'INSERT' or new.meta <> old.meta) and (not public.can_be_taken_in(new.meta) or 2000 < (
      select count(*) from jsonb_path_query(new.meta, 'strict $.** ? (@.type() == "object")')
    ))
    or length(new.object_id) > 200
  then
    raise exception 'This is too much to share.' using errcode = '22023';
  end if;
  if tg_op = 'UPDATE' and new.meta <> old.meta then
    new.rev := old.rev + 1;
  end if;
  if tg_op = 'INSERT' or old.owner_id = auth.uid() then
    return new;
  end if;
  if to_jsonb(new) - '{meta,rev}'::text[] <> to_jsonb(old) - '{meta,rev}'::text[] then
    raise exception 'Only the owner changes this.' using errcode = '42501';
  end if;
  foreach part in array '{lanes,look,assignees}'::text[] loop
    if new.meta ? part then
      arranged := arranged || jsonb_build_object(part, new.meta -> part);
    end if;
  end loop;
  -- Only a strict path recognises a list inside a list as one.
  if jsonb_typeof(arranged -> 'lanes') <> 'array'
    or jsonb_typeof(arranged -> 'look') <> 'object'
    or jsonb_typeof(arranged -> 'assignees') <> 'array'
    or arranged @? 'strict $.lanes[*] ? (@.type() != "object")'
    or arranged @? 'strict $.assignees[*] ? (@.type() != "object")'
    or arranged @? '$.lanes[*] ? (!(@.id.type() == "string" && @.name.type() == "string" && @.order.type() == "number"))'
    or arranged @? 'strict $.lanes[*].* ? (@.type() == "object" || @.type() == "array")'
    or arranged @? 'strict $.look.* ? (@.type() != "string" && @.type() != "boolean")'
    or arranged @? '$.assignees[*] ? (!(@.id.type() == "string" && @.name.type() == "string"))'
    or arranged @? 'strict $.assignees[*].* ? (@.type() != "string")'
  then
    raise exception 'A plan cannot hold this.' using errcode = '22023';
  end if;
  -- The owner needs room for the rest, and the board has to stay usable. A notebook has no look, and a view has no
  -- columns.
  if length(arranged::text) > 500000 or jsonb_array_length(arranged -> 'lanes') > 200
    or exists (
      select from jsonb_path_query(arranged, 'strict $.lanes[*].*', silent => true) said
      where length(said::text) > 1000
      union all
      select from jsonb_path_query(arranged, 'strict $.look.*', silent => true) said where length(said::text) > 200
      union all
      select from jsonb_array_elements(arranged -> 'lanes') lane group by lane -> 'id' having count(*) > 1
    )
  then
    raise exception 'This is too much to arrange.' using errcode = '22023';
  end if;
  new.meta := old.meta || arranged;
  return new;
end;
$$;
create or replace trigger check_share_change before insert or update on public.shares
  for each row execute function public.check_share_change();

-- People can only leave by themselves, and nobody joins without having accepted.
create or replace function public.check_member_change() returns trigger
language plpgsql set search_path = ''
as $$
declare
  by_manager boolean;
  asked_again boolean;
begin
  -- Requests come with this role. The procedures below, which know for whom they act, do not.
  if current_user <> 'authenticated' then
    return new;
  end if;
  perform public.require_session();
  if length(new.email) > 320 or pg_column_size(new.perms) > 1000 or length(new.perms::text) > 1000 then
    raise exception 'This is too much to say of a member.' using errcode = '22023';
  end if;
  if tg_op = 'INSERT' then
    return new;
  end if;
  asked_again := old.status in ('declined', 'left', 'removed') and new.status = 'invited';
  by_manager := exists (select from public.my_shares() where id = old.share_id and manages);
  if new.status <> old.status
    and not (by_manager and asked_again)
    and not (old.user_id is not distinct from auth.uid() and old.status = 'active' and new.status = 'left')
    or (new.role, new.perms) is distinct from (old.role, old.perms) and not by_manager
    or new.emailed_at is distinct from old.emailed_at and not (by_manager and asked_again and new.emailed_at is null)
  then
    raise exception 'You cannot change this about a member.' using errcode = '42501';
  end if;
  if asked_again then
    -- It is as if they were invited for the first time: they must not see what came and went in between.
    new.created_at := now();
    new.user_id := null;
    new.invited_by := auth.uid();
  end if;
  return new;
end;
$$;
create or replace trigger check_member_change before insert or update on public.share_members
  for each row execute function public.check_member_change();

-- Whether somebody is on a share together with the person who has an address.
create or replace function public.shares_with(person uuid, address text) returns boolean
language sql stable set search_path = ''
as $$
  select exists (
    select from public.shares share
    where (share.owner_id = person or exists (
      select from public.share_members where share_id = share.id and user_id = person and status = 'active'
    )) and (lower(share.owner_email) = address or exists (
      select from public.share_members where share_id = share.id and email = address and status = 'active'
    ))
  );
$$;

-- Nobody can fill up the invitations of somebody else: only a limited number from one sender can wait for an answer,
-- and only few from a stranger. And no share has more people than its pages can show.
create or replace function public.limit_invitations() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  sender uuid := (select owner_id from public.shares where id = new.share_id);
begin
  -- One lock for everything that somebody sends, because the database has only a limited number of locks for everybody.
  perform pg_advisory_xact_lock(hashtextextended(sender::text, 0));
  if 200 <= (select count(*) from public.share_members where share_id = new.share_id and id <> new.id) then
    raise exception 'This share has too many people.' using errcode = '42501';
  end if;
  if (case when public.shares_with(sender, new.email) then 100 else 10 end) <= (
    select count(*) from public.share_members member join public.shares share on share.id = member.share_id
    where member.email = new.email and member.user_id is null and member.status = 'invited' and share.owner_id = sender
  ) then
    raise exception 'Too many invitations wait for an answer.' using errcode = '42501';
  end if;
  return new;
end;
$$;
create or replace trigger limit_invitations before insert or update of status on public.share_members
  for each row when (new.status = 'invited') execute function public.limit_invitations();

-- Gives the caller the invitations that were sent to their address.
create or replace function public.claim_shares() returns void
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_two_step();
  insert into public.share_invitees (member_id, user_id)
  select member.id, person.id
  from auth.users person
  join public.share_members member on member.email = lower(person.email) and member.user_id is null
  join public.shares share on share.id = member.share_id and share.owner_id <> person.id
  where person.id = auth.uid() and person.email_confirmed_at is not null
  on conflict do nothing;
end;
$$;

-- What the caller is invited to join: its name, its kind and who sent it. They see nothing else before they have
-- accepted.
create or replace function public.my_invitations() returns table (share jsonb, member jsonb)
language sql stable security definer set search_path = ''
as $$
  select
    jsonb_build_object(
      'id', share.id, 'owner_id', share.owner_id, 'owner_email', share.owner_email, 'name', left(share.name, 200),
      'kind', share.kind, 'board_kind', share.board_kind, 'object_id', '', 'created_at', share.created_at
    ),
    to_jsonb(member) - 'invited_by' || jsonb_build_object('user_id', invitee.user_id)
  from public.share_invitees invitee
  join public.share_members member on member.id = invitee.member_id and member.status = 'invited'
  join public.shares share on share.id = member.share_id
  where invitee.user_id = auth.uid() and public.two_step_ok()
  order by share.created_at;
$$;

-- Answers the caller's own invitation.
create or replace function public.respond_share(sid uuid, accept boolean) returns void
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_two_step();
  update public.share_members
  set status = case when accept then 'active' else 'declined' end, user_id = case when accept then auth.uid() end
  where share_id = sid and status = 'invited'
    and id in (select member_id from public.share_invitees where user_id = auth.uid());
end;
$$;

revoke execute on function
  public.member_rights(text, jsonb),
  public.my_shares(),
  public.can_be_taken_in(jsonb),
  public.check_share_change(),
  public.check_member_change(),
  public.shares_with(uuid, text),
  public.limit_invitations(),
  public.claim_shares(),
  public.my_invitations(),
  public.respond_share(uuid, boolean)
from public, anon, authenticated;
grant execute on function
  public.my_shares(),
  public.claim_shares(),
  public.my_invitations(),
  public.respond_share(uuid, boolean)
to authenticated;
