-- What the people of a share are told about it. Comments that mention the owner reach the owner's plan, whose devices
-- show them under the bell by themselves.

create or replace function public.share_link(share_id uuid) returns text
language sql immutable set search_path = ''
as $$ select '#shared?q=' || share_id $$;

-- Whether a notice leads to a share, or to one of its tasks there.
create or replace function public.leads_to_share(link text, share_id uuid) returns boolean
language sql immutable set search_path = ''
as $$ select split_part(link, '&', 1) = public.share_link(share_id) $$;

-- The person whose action the notice is about.
alter table public.notifications add column if not exists sent_by uuid;

-- Nobody can fill up the bell and the mailbox of somebody else. What a person has not read yet is not told to them
-- again, and one person can only cause a limited number of notices for another in an hour.
create or replace function public.limit_notices() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  -- Notices from the same person wait for each other, so that each of them is counted.
  if new.sent_by = auth.uid() then
    perform pg_advisory_xact_lock(hashtextextended(new.sent_by::text, 1));
  end if;
  if exists (
    select from public.notifications
    where user_id = new.user_id and sent_by = new.sent_by and created_at > now() - interval '1 hour'
    having count(*) >= 50
      or bool_or(read_at is null and type <> 'mention' and (type, text, link) = (new.type, new.text, new.link))
  ) then
    return null;
  end if;
  return new;
end;
$$;
create or replace trigger limit_notices before insert on public.notifications
  for each row when (new.sent_by is not null) execute function public.limit_notices();

-- Notes what a person has joined. Until then, the invitation itself stands under their bell, so it never takes the
-- place of a notice. If somebody is no longer on a share, all notices about it are removed, and the owner is told if
-- they have left it themselves.
create or replace function public.tell_of_invitation() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  if tg_op = 'DELETE' or new.status in ('declined', 'left', 'removed') then
    delete from public.notifications
    where public.leads_to_share(link, old.share_id)
      and user_id in (select user_id from public.share_invitees where member_id = old.id);
    if tg_op = 'UPDATE' and (old.status, new.status) = ('active', 'left') then
      insert into public.notifications (user_id, type, text, sent_by)
      select owner_id, 'left', format('%s left “%s”', old.email, left(name, 200)), old.user_id
      from public.shares where id = old.share_id;
    end if;
  elsif new.status = 'active' then
    insert into public.notifications (user_id, type, text, link, read_at, sent_by)
    select new.user_id, 'shared', format('%s shared “%s” with you', owner_email, left(name, 200)),
      public.share_link(id), now(), owner_id
    from public.shares where id = new.share_id;
  end if;
  return old;
end;
$$;
create or replace trigger tell_of_invitation after update of status on public.share_members
  for each row when (old.status <> new.status) execute function public.tell_of_invitation();
-- Runs before the row is gone, while it is still known whose invitation it was.
create or replace trigger tell_of_removal before delete on public.share_members
  for each row execute function public.tell_of_invitation();

-- The people whom the comments of a task mention: each person once for a comment, with the beginning of its text.
create or replace function public.calls_in(data jsonb)
returns table (comment_id text, address text, written_at text, speaker text, words text)
language sql immutable set search_path = ''
as $$
  -- Long texts would otherwise be copied for each person who is mentioned.
  with spoken as materialized (
    select comment ->> 'id' as id, comment ->> 'at' as written_at, comment #>> '{by,uid}' as speaker,
      left(comment ->> 'text', 91) as words, comment -> 'mentions' as called
    from jsonb_array_elements(data -> 'comments') comment
  )
  select distinct on (id, address) id, address, spoken.written_at, spoken.speaker,
    case when length(spoken.words) > 90 then left(spoken.words, 89) || '…' else spoken.words end
  from spoken, jsonb_array_elements_text(called) address;
$$;

-- The people who can be told about a change of a task, and where each of them finds it.
create or replace function public.readers_of(task public.shared_records)
returns table (id uuid, email text, owns boolean, link text)
language sql stable security definer set search_path = ''
as $$
  select owner_id, lower(owner_email), true, 'task:' || task.record_id
  from public.shares where shares.id = task.share_id and owner_id <> auth.uid()
  union all
  select user_id, email, false, public.share_link(share_id) || '&task=' || task.record_id
  from public.share_members where share_id = task.share_id and status = 'active' and user_id <> auth.uid();
$$;

-- What a person can read of a task in the other shares of its owner, such as a view that shows its list. A task that
-- was moved from one share to another is deleted in the first one. If the first one is gone itself, it tells for good
-- whose its tasks were at the end, so they count as deleted, too.
create or replace function public.known_elsewhere(task public.shared_records, reader uuid)
returns table (data jsonb, deleted boolean)
language sql stable security definer set search_path = ''
as $$
  select record.data, record.deleted_at is not null or other.meta @> '{"gone": true}'
  from public.shares place
  join public.shares other on other.owner_id = place.owner_id and other.id <> place.id
  join public.shared_records record on record.share_id = other.id and record.record_id = task.record_id
  where place.id = task.share_id and (other.owner_id = reader or exists (
    select from public.share_members where share_id = other.id and user_id = reader and status = 'active'
  ));
$$;

-- The id that all devices give to the task that follows another one in its series: two hashes of that one's id.
create or replace function public.next_occurrence_id(record_id text) returns text
language plpgsql immutable set search_path = ''
as $$
declare
  source constant text := 'next:' || record_id;
  hashes bigint[] := array[2166136261, 16777619 # length(source)];
  factors constant bigint[] := array[16777619, 1540483477];
  hash bigint;
  digits text;
  id text := 't-';
begin
  for part in 1..2 loop
    hash := hashes[part];
    for place in 1..length(source) loop
      hash := ((hash # ascii(substr(source, place, 1))) * factors[part]) & 4294967295;
    end loop;
    digits := '';
    loop
      digits := substr('0123456789abcdefghijklmnopqrstuvwxyz', (hash % 36)::int + 1, 1) || digits;
      hash := hash / 36;
      exit when hash = 0;
    end loop;
    id := id || digits;
  end loop;
  return id;
end;
$$;

create or replace function public.tell_of_shared_task() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  was jsonb := case when tg_op = 'UPDATE' then old.data else '{}' end;
  writer text := split_part(auth.jwt() ->> 'email', '@', 1);
  title text := left(new.data ->> 'title', 200);
  earlier jsonb;
  arrives constant boolean := tg_op = 'INSERT' or old.deleted_at is not null;
  -- Whoever may only add tasks can't assign them, but could still add one that is assigned.
  edits boolean := exists (select from public.my_shares() where id = new.share_id and 'edit' = any(rights));
begin
  if new.kind <> 'task' or new.deleted_at is not null then
    return null;
  end if;
  -- The next one of a series takes over whom the one before was assigned to, and its comments. These are no news, even
  -- if it was there before the one before was reopened, or if some in between were skipped before the share had them.
  if arrives and new.data -> 'repeat' = 'true'
    and exists (select from public.readers_of(new)) then
    with recursive latest as (
      select record_id, data from public.shared_records
      where share_id = new.share_id and kind = 'task' and data -> 'title' = new.data -> 'title'
        and record_id <> new.record_id
      order by data ->> 'scheduledFor' desc limit 20
    ), following as (
      select 1 as step, public.next_occurrence_id(record_id) as id, data from latest
      union all
      select step + 1, public.next_occurrence_id(id), data from following where step < 10
    )
    select data into earlier from following where id = new.record_id order by step limit 1;
  end if;

  insert into public.notifications (user_id, type, text, link, sent_by)
  select id, 'assigned', format('%s assigned you “%s”', writer, title), link, auth.uid() from public.readers_of(new)
  where edits and id::text = new.data ->> 'assignee' and new.data -> 'assignee' is distinct from was -> 'assignee'
    and new.data -> 'assignee' is distinct from earlier -> 'assignee'
    and new.data ->> 'status' is distinct from 'done'
    -- It may have been theirs before it came here, or since somebody has assigned it in another share.
    and not exists (
      select from public.known_elsewhere(new, id) other
      where other.data -> 'assignee' = new.data -> 'assignee' and (arrives or not deleted)
    );

  insert into public.notifications (user_id, type, text, link, only_by_email, sent_by)
  select id, 'mention', format('%s mentioned you on “%s”: %s', writer, title, words), link, owns, auth.uid()
  from public.calls_in(new.data) call join public.readers_of(new) on email = address
  -- Comments that were already old when their task was shared are not news. Others may have waited for a connection.
  where (
      not arrives
      or written_at > to_char(now() at time zone 'utc' - interval '7 days', 'YYYY-MM-DD"T"HH24:MI:SS')
    )
    -- The owner's plan also writes what others have said.
    and coalesce(speaker = auth.uid()::text, true)
    and not exists (
      select from (select * from public.calls_in(was) union all select * from public.calls_in(earlier)) told
      where told.comment_id = call.comment_id and told.address = call.address
    )
    and not exists (
      select from public.known_elsewhere(new, id) other, public.calls_in(other.data) told
      where told.comment_id = call.comment_id and told.address = call.address
    )
    and (not owns or exists (select from public.notify_prefs where user_id = id and email_mention));

  if new.data ->> 'status' = 'done' and was ->> 'status' is distinct from 'done' then
    insert into public.notifications (user_id, type, text, link, sent_by)
    select reader.id, 'completed', format('%s marked “%s” done', writer, title), link, auth.uid()
    from public.readers_of(new) reader join public.shares share on share.id = new.share_id
    where owns and notify_completed;
  end if;
  return null;
end;
$$;
create or replace trigger tell_of_shared_task after insert or update on public.shared_records
  for each row execute function public.tell_of_shared_task();
-- Removes what earlier versions of this file had in its place.
drop function if exists public.mentions_in(jsonb);
drop trigger if exists tell_of_found_invitation on public.share_invitees;
drop function if exists public.tell_of_found_invitation(), public.tell_invitee(uuid);
delete from public.notifications where type = 'shared' and read_at is null;

-- The invitations that were e-mailed recently. They are counted here, because an invitation can be taken back and sent
-- again.
create table if not exists public.invitation_emails (
  sender_id uuid not null references auth.users (id) on delete cascade,
  address text not null,
  sent_at timestamptz not null default now()
);
create index if not exists invitation_emails_by_sender on public.invitation_emails (sender_id, sent_at);
alter table public.invitation_emails enable row level security;
revoke all on public.invitation_emails from public, anon, authenticated;

-- Returns an invitation that has to be e-mailed. It returns nothing if the invitation was e-mailed before, or if its
-- sender has sent too many recently. If the person wants no such messages, it has no address. The sender must not be
-- able to tell the difference, because only somebody with an account can want that. The caller has to check whether the
-- person who asks for it may invite.
create or replace function public.take_invitation(p_member uuid)
returns table (address text, sender text, share_name text)
language plpgsql security definer set search_path = ''
as $$
#variable_conflict use_column
declare
  invitation record;
begin
  -- It is sent in the owner's name, but counts for the person who has invited them.
  select coalesce(member.invited_by, share.owner_id) as sender_id, share.owner_email, left(share.name, 200) as name,
    member.email
  into invitation
  from public.share_members member join public.shares share on share.id = member.share_id
  where member.id = p_member and member.status = 'invited';
  if not found then
    return;
  end if;
  -- One after the other, so that each of them is counted.
  perform pg_advisory_xact_lock(hashtextextended(invitation.sender_id::text, 0));
  delete from public.invitation_emails where sender_id = invitation.sender_id and sent_at < now() - interval '7 days';
  if exists (
    select from public.invitation_emails where sender_id = invitation.sender_id
    having count(*) >= 200 or count(*) filter (where address = invitation.email) >= 5
  ) then
    return;
  end if;
  update public.share_members set emailed_at = now() where id = p_member and emailed_at is null;
  if not found then
    return;
  end if;
  insert into public.invitation_emails (sender_id, address) values (invitation.sender_id, invitation.email);
  if exists (
    select from auth.users person join public.notify_prefs prefs on prefs.user_id = person.id
    where person.email = invitation.email and not prefs.email_shared
  ) then
    invitation.email := null;
  end if;
  return query select invitation.email, invitation.owner_email, invitation.name;
end;
$$;

-- Returns the notices of tasks and comments that their people want by e-mail: those about one record of a share, or
-- all. Hosts send at most 1,000 at a time, and the rest stays for the next time.
create or replace function public.take_notices_to_email(p_share uuid default null, p_record text default null)
returns table (address text, notice text)
language sql security definer set search_path = ''
as $$
  update public.notifications notice set emailed_at = now()
  from auth.users person
  where person.id = notice.user_id and notice.emailed_at is null and notice.id in (
    select due.id from public.notifications due join public.notify_prefs prefs on prefs.user_id = due.user_id
    where due.emailed_at is null and due.created_at > now() - interval '1 hour'
      and case due.type when 'assigned' then prefs.email_assigned when 'mention' then prefs.email_mention end
      and (p_share is null or public.leads_to_share(due.link, p_share) or due.link = 'task:' || p_record)
    limit 1000
  )
  returning person.email, notice.text;
$$;

revoke execute on function
  public.share_link(uuid),
  public.leads_to_share(text, uuid),
  public.limit_notices(),
  public.tell_of_invitation(),
  public.calls_in(jsonb),
  public.readers_of(public.shared_records),
  public.known_elsewhere(public.shared_records, uuid),
  public.next_occurrence_id(text),
  public.tell_of_shared_task(),
  public.take_invitation(uuid),
  public.take_notices_to_email(uuid, text)
from public, anon, authenticated;
grant execute on function public.take_invitation(uuid), public.take_notices_to_email(uuid, text) to service_role;
