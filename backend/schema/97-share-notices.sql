-- What the people of a share read under their bells. The owner's own devices tell of comments that call the owner.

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
create or replace function public.mentions_in(data jsonb) returns table (comment_id text, address text, words text)
language sql immutable set search_path = ''
as $$
  select comment ->> 'id', address, format(
    '%s mentioned you on “%s”: %s', comment #>> '{by,name}', data ->> 'title',
    case when length(comment ->> 'text') > 90 then left(comment ->> 'text', 89) || '…' else comment ->> 'text' end
  )
  from jsonb_array_elements(data -> 'comments') comment, jsonb_array_elements_text(comment -> 'mentions') address;
$$;

create or replace function public.tell_of_shared_task() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  share public.shares;
  was jsonb := case when tg_op = 'UPDATE' then old.data else '{}' end;
  writer text := split_part(auth.jwt() ->> 'email', '@', 1);
begin
  if new.kind <> 'task' or new.deleted_at is not null then
    return null;
  end if;
  select * into share from public.shares where id = new.share_id;

  insert into public.notifications (user_id, type, text, link)
  select person.id, 'assigned', format('%s assigned you “%s”', writer, new.data ->> 'title'), person.link
  from (
    select share.owner_id, 'task:' || new.record_id
    union all
    select user_id, public.share_link(share_id) from public.share_members
    where share_id = new.share_id and status = 'active'
  ) person (id, link)
  where person.id::text = new.data ->> 'assignee' and person.id <> auth.uid()
    and new.data -> 'assignee' is distinct from was -> 'assignee';

  insert into public.notifications (user_id, type, text, link)
  select member.user_id, 'mention', mention.words, public.share_link(share.id)
  from public.mentions_in(new.data) mention
  join public.share_members member on member.email = mention.address
  where member.share_id = new.share_id and member.status = 'active' and member.user_id <> auth.uid()
    and not exists (select from public.mentions_in(was) told where (told.comment_id, told.address) = (mention.comment_id, mention.address));

  if share.notify_completed and share.owner_id <> auth.uid()
    and new.data ->> 'status' = 'done' and was ->> 'status' is distinct from 'done'
  then
    insert into public.notifications (user_id, type, text, link) values (
      share.owner_id, 'completed', format('%s marked “%s” done', writer, new.data ->> 'title'), 'task:' || new.record_id
    );
  end if;
  return null;
end;
$$;
create or replace trigger tell_of_shared_task after insert or update on public.shared_records
  for each row execute function public.tell_of_shared_task();

-- What is e-mailed goes out once.
alter table public.notifications add column if not exists emailed_at timestamptz;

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
  public.tell_of_shared_task(),
  public.take_invitation(uuid),
  public.take_notices_to_email(uuid, text)
from public, anon, authenticated;
