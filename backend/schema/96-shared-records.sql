-- The tasks and notes of shares. The owner's devices write here what the plan contains, and take over into the plan
-- what the others have written.

create table if not exists public.shared_records (
  share_id uuid not null references public.shares (id) on delete cascade,
  record_id text not null,
  kind text not null check (kind in ('task', 'note')),
  data jsonb not null check (jsonb_typeof(data) = 'object'),
  -- Writers only change a record if it still has the revision that they have read.
  rev bigint not null default 1,
  updated_at timestamptz not null default now(),
  -- This stays when that account is deleted, because the owner still has to take over what it has written.
  updated_by uuid,
  deleted_at timestamptz,
  primary key (share_id, record_id)
);
-- For each field, the revision in which a member last changed it, unless the owner has written it since. "deleted_at"
-- counts as a field here. Missing for records that are older than this column.
alter table public.shared_records add column if not exists member_revs jsonb;
-- What the last writers called their writes, the newest first. A writer who has lost an answer finds out here whether
-- the write has arrived.
alter table public.shared_records add column if not exists writes text[] not null default '{}';
-- What the owner's last write of a text was called. It tells the owner's other devices whether it has arrived, however
-- much others have written since.
alter table public.shared_records add column if not exists owner_write text;
-- The last writer other than the owner, and when they wrote. The owner's devices write most of that again.
alter table public.shared_records add column if not exists member_id uuid;
alter table public.shared_records add column if not exists member_at timestamptz;
-- The length of its data as text.
alter table public.shared_records add column if not exists length int not null default 0;
create index if not exists shared_records_changed on public.shared_records (share_id, updated_at);

alter table public.shared_records enable row level security;
revoke all on public.shared_records from public, anon, authenticated;
grant select,
  insert (share_id, record_id, kind, data, deleted_at),
  update (share_id, record_id, kind, data, deleted_at, writes)
on public.shared_records to authenticated;

drop policy if exists "of shares that one may see" on public.shared_records;
create policy "of shares that one may see" on public.shared_records for all to authenticated
  using (share_id in (select id from public.my_shares() where 'see' = any(rights)));

-- What each person may change is checked record by record, which keeps all others waiting. So those who may change
-- nothing do not get that far.
drop policy if exists "changed by who may change something" on public.shared_records;
create policy "changed by who may change something" on public.shared_records as restrictive for update to authenticated
  using (share_id in (select id from public.my_shares() where rights && '{complete,edit,delete}'));

-- The members have to hear what was deleted, except those who were invited later.
drop policy if exists "nothing that was gone before one was asked" on public.shared_records;
create policy "nothing that was gone before one was asked" on public.shared_records as restrictive
  for all to authenticated
  using (
    deleted_at is null
    or share_id in (select id from public.my_shares() where owns)
    or exists (
      select from public.share_members member
      where member.share_id = shared_records.share_id and member.user_id = (select auth.uid())
        and member.created_at < shared_records.updated_at
    )
  );

-- The caller in the form in which comments name their writer.
create or replace function public.my_signature() returns jsonb
language sql stable set search_path = ''
as $$
  select jsonb_build_object(
    'uid', auth.uid(), 'email', auth.jwt() ->> 'email', 'name', split_part(auth.jwt() ->> 'email', '@', 1)
  );
$$;

-- Whether each comment that was added, changed or removed is the writer's own. Somebody who manages the share may also
-- delete those of others, which leaves them without text.
create or replace function public.comments_are_own(was jsonb, now jsonb, writer jsonb, manages boolean) returns boolean
language sql stable set search_path = ''
as $$
  with before as materialized (
    -- If several have the same id, they count as having the same writer.
    select distinct on (comment ->> 'id') comment ->> 'id' as id, comment -> 'by' as by
    from jsonb_array_elements(was) comment
  ), after as materialized (
    select comment ->> 'id' as id, comment from jsonb_array_elements(now) comment
    except
    select comment ->> 'id', comment from jsonb_array_elements(was) comment
  )
  select not exists (
    select id from before except select comment ->> 'id' from jsonb_array_elements(now) comment
  ) and not exists (
    select from after left join before on before.id = after.id
    where not coalesce(
      comment -> 'by' = coalesce(before.by, writer)
      and (
        comment #> '{by,uid}' = writer -> 'uid'
        or manages and comment ? 'deletedAt' and comment ->> 'text' = ''
      )
      and comment @? 'strict $ ? (@.id.type() == "string" && @.at.type() == "string" && @.text.type() == "string")'
      -- Clocks differ, but no comment may stay below everything that is written later.
      and (comment ->> 'at')::timestamptz < pg_catalog.now() + interval '1 day'
      and not comment @? '$.mentions[*] ? (@.type() != "string")',
      false
    )
  );
$$;

-- Whether every page can read a record: all fields that pages know must have the type that they expect. Other fields
-- may come from a newer build.
create or replace function public.can_be_read(data jsonb) returns boolean
language sql stable set search_path = ''
as $$
  select public.can_be_taken_in(data) and jsonb_typeof(data -> 'title') is not distinct from 'string' and not exists (
    select from (values
      ('string', '{status,doneAt,laneId,scheduledFor,scheduledStart,deadline,note,impact,assignee,body,html,board}'),
      ('number', '{order}'),
      ('boolean', '{starred,repeat}'),
      ('array', '{comments,history}')
    ) expected (type, fields), unnest(fields::text[]) field
    where jsonb_typeof(data -> field) not in ('null', type)
  ) and not exists (select from jsonb_object_keys(data) field where length(field) > 100)
    and (data @? 'strict $.comments[*] ? (@.type() != "object")') is not true
    and (data @? 'strict $.history[*] ? (@.type() != "object")') is not true;
$$;

-- What members write goes into the owner's plan, so it has to be something that a plan can hold.
create or replace function public.fits_a_plan(was jsonb, now jsonb) returns boolean
language sql stable set search_path = ''
as $$
  select jsonb_typeof(now -> 'title') is not distinct from 'string' and not exists (
    select from (values
      ('status', '"(open|done)"'),
      ('doneAt', '"\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d+)?Z"'),
      ('scheduledFor', '"\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])"'),
      ('deadline', '"\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])"'),
      ('scheduledStart', '"([01]\d|2[0-3]):[0-5]\d"'),
      ('impact', '"(high|medium|low)"'),
      ('starred', 'true|false'),
      ('repeat', 'true|false'),
      ('order', '-?\d{1,16}(\.\d+)?'),
      ('laneId', '".{0,200}"'),
      ('assignee', '".{0,200}"'),
      ('note', '".*"'),
      ('body', '".*"'),
      ('html', '".*"'),
      ('board', '".{0,200}"')
    ) field (name, form)
    where now -> name is distinct from was -> name and (now -> name)::text !~ format('^(null|%s)$', form)
  ) and not exists (
    -- Reading a day that does not exist already raises an error.
    select from unnest('{doneAt,scheduledFor,deadline}'::text[]) field
    where now -> field is distinct from was -> field and not isfinite((now ->> field)::timestamptz)
  );
$$;

-- The fields in which two versions of a record differ.
create or replace function public.changed_fields(was jsonb, now jsonb) returns text[]
language sql immutable set search_path = ''
as $$
  select coalesce(array_agg(field), '{}') from jsonb_object_keys(was || now) field
  where was -> field is distinct from now -> field;
$$;

-- Counts the revisions, notes who has written them, and refuses what the writer may not do.
create or replace function public.stamp_shared_record() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  mine record;
  was jsonb := '{}';
  -- The old data, with the deletion of the record as one of the fields.
  whole_was jsonb := '{"deleted_at": null}';
  changed text[];
  needed text[] := '{}';
  written int;
  -- What changes when a task is marked done or moved to another column.
  ticked constant text[] := '{status,doneAt,laneId}';
begin
  new.updated_at := clock_timestamp();
  new.updated_by := auth.uid();
  if tg_op = 'UPDATE' then
    new.rev := old.rev + 1;
    was := old.data;
    if (new.share_id, new.record_id, new.kind) is distinct from (old.share_id, old.record_id, old.kind) then
      raise exception 'A record stays what it is, in its share.' using errcode = '42501';
    end if;
    if old.deleted_at is not null and new.deleted_at is not null and new.data <> old.data then
      raise exception 'This was deleted.' using errcode = '22023';
    end if;
    whole_was := old.data || jsonb_build_object('deleted_at', old.deleted_at);
    if new.writes <> old.writes then
      new.writes := array_remove((left(new.writes[1], 40) || old.writes)[1:20], null);
    end if;
  end if;
  if new.deleted_at is not null then
    new.deleted_at := case when tg_op = 'UPDATE' then coalesce(old.deleted_at, new.updated_at) else new.updated_at end;
  end if;

  select * into mine from public.my_shares() where id = new.share_id;
  new.length := length(new.data::text);
  if mine.owns is not true then
    -- Otherwise, a single request could block every record of a share for all others, for minutes before it is refused.
    written := greatest(new.length, 5000) + coalesce(nullif(current_setting('orvane.written', true), ''), '0')::int;
    if written > 10000000 then
      raise exception 'This is too much at once.' using errcode = '42501';
    end if;
    perform set_config('orvane.written', written::text, true);
  end if;

  -- Nobody writes a title of ten thousand characters, and a page would need seconds to show a much longer one.
  if new.data <> was and not public.can_be_read(new.data) or length(new.record_id) > 200
    or new.data -> 'title' is distinct from was -> 'title' and length(new.data ->> 'title') > 10000
  then
    raise exception 'Nobody could read this.' using errcode = '22023';
  end if;
  changed := public.changed_fields(whole_was, new.data || jsonb_build_object('deleted_at', new.deleted_at));
  if tg_op = 'INSERT' then
    new.member_revs := '{}';
  elsif mine.owns and new.data <> old.data then
    new.member_revs := coalesce(new.member_revs, '{}');
  end if;
  if mine.owns then
    new.member_revs := new.member_revs - changed;
    if tg_op = 'UPDATE' and new.writes <> old.writes and new.data <> old.data then
      new.owner_write := new.writes[1];
    end if;
    return new;
  end if;
  -- Others go on from the revision that they know. So a write that changes nothing makes no new revision, which would
  -- hold them up.
  if changed = '{}' then
    return old;
  end if;
  new.member_id := new.updated_by;
  new.member_at := new.updated_at;
  new.member_revs := new.member_revs
    || coalesce((select jsonb_object_agg(field, new.rev) from unnest(changed) field), '{}');
  -- If fields come and go without end, only the latest ones are kept.
  if (select count(*) from jsonb_object_keys(new.member_revs)) > 100 then
    new.member_revs := (
      select jsonb_object_agg(key, value)
      from (select key, value from jsonb_each(new.member_revs) order by value desc limit 100) latest
    );
  end if;

  if tg_op = 'INSERT' then
    needed := '{create}';
    -- Whoever may not comment on a task can't add one with comments either.
    if new.data @? 'strict $.comments[0]' then
      needed := needed || 'edit'::text;
    end if;
    if new.kind = 'task' and (new.data ->> 'status' = 'done' or new.data ->> 'doneAt' is not null) then
      needed := needed || 'complete'::text;
    end if;
    -- Nobody may take the ids of the owner's own records before these are shared.
    if new.record_id !~ '^m[0-9a-z]{6,40}$' then
      raise exception 'A record cannot have this id.' using errcode = '22023';
    end if;
  else
    if new.deleted_at is distinct from old.deleted_at then
      needed := needed || 'delete'::text;
    end if;
    if new.data - ticked <> was - ticked or new.kind = 'note' and new.data <> was then
      needed := needed || 'edit'::text;
    end if;
    if new.kind = 'task' and changed && ticked then
      needed := needed || 'complete'::text;
    end if;
  end if;
  if not coalesce(mine.rights @> needed, false) then
    raise exception 'You may not do this here.' using errcode = '42501';
  end if;

  if new.data -> 'history' is distinct from was -> 'history' or not public.comments_are_own(
    coalesce(was -> 'comments', '[]'), coalesce(new.data -> 'comments', '[]'), public.my_signature(), mine.manages
  ) then
    raise exception 'Nobody writes in the name of others.' using errcode = '42501';
  end if;
  -- A shared view leads to some boards of the owner, not to all.
  if new.data -> 'board' is distinct from was -> 'board' and not exists (
    select from public.shares where id = new.share_id and jsonb_path_exists(
      meta, '$.view.rows[*].columns[*].blocks[*].board ? (@ == $board)', jsonb_build_object('board', new.data -> 'board')
    )
  ) then
    raise exception 'This board is not shared here.' using errcode = '42501';
  end if;
  if not public.fits_a_plan(was, new.data) then
    raise exception 'A plan cannot hold this.' using errcode = '22023';
  end if;
  return new;
end;
$$;
create or replace trigger stamp_shared_record before insert or update on public.shared_records
  for each row execute function public.stamp_shared_record();

-- What members write goes into the owner's plan, which has to have room for it. So nobody can write more on a share in
-- one day than a busy person does. And a share as a whole stays small enough for the pages of its members to read it.
create or replace function public.limit_shared_records() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  total record;
begin
  -- The writes of a member wait for each other, so that each of them is counted.
  if coalesce(current_setting('orvane.written', true), '') <> '' then
    perform pg_advisory_xact_lock(hashtextextended(auth.uid()::text, 1));
  end if;
  for total in
    select sum(greatest(length, 1000)) as length,
      count(*) filter (where is_own) as own_records, sum(length) filter (where is_own) as own_length
    from (
      select share_id, length, member_id = auth.uid() and member_at > now() - interval '1 day' as is_own
      from public.shared_records where share_id in (select share_id from written)
    ) record
    group by share_id
  loop
    if total.own_records > 2000 or total.own_length > 10000000 then
      raise exception 'This is too much for one day.' using errcode = '42501';
    end if;
    -- What is already there can still be deleted.
    if total.length > 100000000 and exists (select from written where deleted_at is null) then
      raise exception 'This share is full.' using errcode = '22023';
    end if;
  end loop;
  return null;
end;
$$;
create or replace trigger limit_shared_records after insert on public.shared_records
  referencing new table as written for each statement execute function public.limit_shared_records();
create or replace trigger limit_changed_records after update on public.shared_records
  referencing new table as written for each statement execute function public.limit_shared_records();

revoke execute on function
  public.my_signature(),
  public.comments_are_own(jsonb, jsonb, jsonb, boolean),
  public.can_be_read(jsonb),
  public.fits_a_plan(jsonb, jsonb),
  public.changed_fields(jsonb, jsonb),
  public.stamp_shared_record(),
  public.limit_shared_records()
from public, anon, authenticated;
