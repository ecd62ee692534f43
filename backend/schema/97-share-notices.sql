-- What the people of a share are told of it. Comments that call the owner come to the owner's plan, whose devices show
-- them under the bell by themselves.

create or replace function public.share_link(share_id uuid) returns text
language sql immutable set search_path = ''
as $$ select '#shared?q=' || share_id $$;

-- Tells an invited person once the invitation is theirs, and nothing more of the share after they are off it.
create or replace function public.tell_of_invitation() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  if tg_op = 'DELETE' or new.status in ('declined', 'left', 'removed') then
    delete from public.notifications where user_id = old.user_id and link = public.share_link(old.share_id);
  elsif new.status = 'active' then
    update public.notifications set read_at = now()
    where user_id = new.user_id and link = public.share_link(new.share_id) and type = 'shared' and read_at is null;
  elsif new.user_id is not null then
    insert into public.notifications (user_id, type, text, link)
    select new.user_id, 'shared',
      format('%s shared “%s” with you', share.owner_email, share.name), public.share_link(share.id)
    from public.shares share where share.id = new.share_id;
  end if;
  return null;
end;
$$;
create or replace trigger tell_of_invitation after update of user_id, status or delete on public.share_members
  for each row execute function public.tell_of_invitation();

-- Each time somebody is called in a comment, with the words under which they are told.
create or replace function public.mentions_in(data jsonb)
returns table (comment_id text, address text, written_at text, words text)
language sql immutable set search_path = ''
as $$
  select comment ->> 'id', address, comment ->> 'at', format(
    '%s mentioned you on “%s”: %s', comment #>> '{by,name}', data ->> 'title',
    case when length(comment ->> 'text') > 90 then left(comment ->> 'text', 89) || '…' else comment ->> 'text' end
  )
  from jsonb_array_elements(data -> 'comments') comment, jsonb_array_elements_text(comment -> 'mentions') address;
$$;

-- Whom a change of a task can be told to, and where each of them finds it.
create or replace function public.readers_of(task public.shared_records)
returns table (id uuid, email text, owns boolean, link text)
language sql stable security definer set search_path = ''
as $$
  select owner_id, lower(owner_email), true, 'task:' || task.record_id
  from public.shares where shares.id = task.share_id and owner_id <> auth.uid()
  union all
  select user_id, email, false, public.share_link(share_id)
  from public.share_members where share_id = task.share_id and status = 'active' and user_id <> auth.uid();
$$;

create or replace function public.tell_of_shared_task() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  was jsonb := case when tg_op = 'UPDATE' then old.data else '{}' end;
  writer text := split_part(auth.jwt() ->> 'email', '@', 1);
  title text := new.data ->> 'title';
begin
  if new.kind <> 'task' or new.deleted_at is not null then
    return null;
  end if;

  insert into public.notifications (user_id, type, text, link)
  select id, 'assigned', format('%s assigned you “%s”', writer, title), link from public.readers_of(new)
  where id::text = new.data ->> 'assignee' and new.data -> 'assignee' is distinct from was -> 'assignee';

  insert into public.notifications (user_id, type, text, link, only_by_email)
  select id, 'mention', words, link, owns
  from public.mentions_in(new.data) mention join public.readers_of(new) on email = address
  -- What comes to a share with an old task is no news.
  where written_at > to_char(now() at time zone 'utc' - interval '7 days', 'YYYY-MM-DD"T"HH24:MI:SS')
    and not exists (
      select from public.mentions_in(was) told
      where told.comment_id = mention.comment_id and told.address = mention.address
    )
    and (not owns or exists (select from public.notify_prefs where user_id = id and email_mention));

  if new.data ->> 'status' = 'done' and was ->> 'status' is distinct from 'done' then
    insert into public.notifications (user_id, type, text, link)
    select reader.id, 'completed', format('%s marked “%s” done', writer, title), link
    from public.readers_of(new) reader join public.shares share on share.id = new.share_id
    where owns and notify_completed;
  end if;
  return null;
end;
$$;
create or replace trigger tell_of_shared_task after insert or update on public.shared_records
  for each row execute function public.tell_of_shared_task();

-- Gives an invitation that is to be e-mailed, unless it was before or the person wants no such messages. Whether the
-- one who asks for it may invite is for the caller to find out.
create or replace function public.take_invitation(p_member uuid)
returns table (address text, sender text, share_name text)
language sql security definer set search_path = ''
as $$
  update public.share_members member set emailed_at = now()
  from public.shares share
  where member.id = p_member and member.status = 'invited' and member.emailed_at is null and share.id = member.share_id
    and not exists (
      select from auth.users person join public.notify_prefs prefs on prefs.user_id = person.id
      where person.email = member.email and not prefs.email_shared
    )
  returning member.email, share.owner_email, share.name;
$$;

-- Gives the notices of tasks and comments whose people want them by e-mail: those of a share's record, or all.
create or replace function public.take_notices_to_email(p_share uuid default null, p_record text default null)
returns table (address text, notice text)
language sql security definer set search_path = ''
as $$
  update public.notifications notice set emailed_at = now()
  from auth.users person join public.notify_prefs prefs on prefs.user_id = person.id
  where person.id = notice.user_id and notice.emailed_at is null and notice.created_at > now() - interval '1 hour'
    and case notice.type when 'assigned' then prefs.email_assigned when 'mention' then prefs.email_mention end
    and (p_share is null or notice.link in (public.share_link(p_share), 'task:' || p_record))
  returning person.email, notice.text;
$$;

revoke execute on function
  public.share_link(uuid),
  public.tell_of_invitation(),
  public.mentions_in(jsonb),
  public.readers_of(public.shared_records),
  public.tell_of_shared_task(),
  public.take_invitation(uuid),
  public.take_notices_to_email(uuid, text)
from public, anon, authenticated;
