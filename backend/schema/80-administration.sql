-- What those who run the service see of it. A setting of the build only decides whose menus lead there. Who gets
-- answers is decided here. All days are in UTC.

-- Filled by hand, by the project's owner. The addresses are in lower case.
create table if not exists public.administrators (
  email text primary key check (email = lower(email))
);
alter table public.administrators enable row level security;
revoke all on public.administrators from public, anon, authenticated;

create or replace function public.require_admin() returns void
language plpgsql stable security definer set search_path = ''
as $$
begin
  if not exists (
    select from auth.users person join public.administrators admin on admin.email = lower(person.email)
    where person.id = auth.uid() and person.email_confirmed_at is not null
  ) then
    raise exception 'Not an admin' using errcode = '42501';
  end if;
  perform public.require_two_step();
end;
$$;

-- A plan in a form that can be counted. Plans are stored as they were sent, and some texts that pass for one can't be
-- searched. Such a plan counts as empty, and so does one that would take so long to count that it could no longer be
-- saved.
create or replace function public.countable_plan(doc json) returns jsonb
language plpgsql immutable set search_path = ''
as $$
declare
  plan jsonb;
begin
  if octet_length(doc::text) < 16 * 1024 * 1024 then
    plan := doc::jsonb;
  end if;
  return case
    when plan @? '$.*[100000]' or plan @? '$.calendar.*[100000]' then '{}'
    -- Lists in the place of records, which would be taken apart as well.
    when plan @? '$.*[*][1]' or plan @? '$.calendar.*[*][1]' then '{}'
    -- A few characters that stand for a number with very many digits.
    when doc::text ~ '[:,[]\s*-?[0-9.]+[eE][+-]?[0-9]{4,}\s*[],}]' then '{}'
    else coalesce(plan, '{}')
  end;
exception when others then
  return '{}';
end;
$$;

-- What each plan contains. It is counted when the plan is written, because hosts don't give a query the time to read
-- all plans.
create table if not exists public.plan_counts (
  user_id uuid primary key references public.orvane_store (user_id) on delete cascade,
  bytes int not null,
  -- How many there are of each kind: {"tasks": 12, "notes": 3}.
  counts jsonb not null,
  -- The same by day, for things that are only of interest for a while: {"done": {"2026-03-04": 2}}.
  by_day jsonb not null
);
alter table public.plan_counts enable row level security;
revoke all on public.plan_counts from public, anon, authenticated;

-- Computes the two columns above for a plan. The records with which a new plan begins have no `updatedAt`, and only
-- count after the person's first change. Times in plans are ISO text, which sorts by time.
create or replace function public.count_plan(doc json, out counts jsonb, out by_day jsonb)
language sql stable set search_path = '' set jit = off
as $$
  with plan as materialized (select public.countable_plan(doc) as plan),
  -- This is separate from the plan, which would otherwise be copied for each task that is compared with the date.
  clock as materialized (select (now() at time zone 'utc')::date as today),
  task as materialized (
    select task ->> 'status' = 'open' as is_open, task ->> 'status' = 'done' as is_done,
      left(task ->> 'doneAt', 10) as done_on, left(task ->> 'createdAt', 10) as added_on,
      task ->> 'scheduledFor' as day, coalesce(task ->> 'reviewOff' = 'true', false) as rests,
      jsonb_typeof(task -> 'repeat') = 'object' as repeats, task ->> 'starred' = 'true' as starred,
      coalesce(task ->> 'remindAt', task ->> 'remindRule') is not null as reminds
    from plan, jsonb_array_elements(jsonb_path_query_array(plan, '$.tasks[*] ? (exists(@.updatedAt))')) task
  ),
  counted (name, n) as (
    select name, n from (
      select count(*), count(*) filter (where is_open), count(*) filter (where is_done),
        count(*) filter (where starred), count(*) filter (where repeats and is_open),
        count(*) filter (where reminds and is_open)
      from task
    ) found (tasks, open, done, pin, repeating, reminders), lateral (values
      ('tasks', tasks), ('open', open), ('done', done), ('pin', pin), ('repeating', repeating), ('reminders', reminders)
    ) named (name, n)
    union all
    select name, jsonb_array_length(jsonb_path_query_array(plan, path)) from plan, (values
      ('lists', '$.lists[*] ? (@.isDefault == false)'::jsonpath),
      ('notes', '$.notes[*] ? (exists(@.updatedAt))'),
      ('notebooks', '$.notepads[*] ? (exists(@.updatedAt))'),
      ('habits', '$.habits[*] ? (exists(@.updatedAt))'),
      ('views', '$.dashboards[*] ? (!exists(@.target) || @.target == null || @.target == "dashboard")'),
      ('events', '$.events[*] ? (@.sourceId == "orvane-local")'),
      ('goals', '$.goals[*]'),
      ('goalsActive', '$.goals[*] ? (@.status == "active" || @.status == "maintaining")'),
      ('goalsSomeday', '$.goals[*] ? (@.status == "dormant")'),
      ('goalsAchieved', '$.goals[*] ? (@.status == "achieved")'),
      ('milestones', '$.goals[*].milestones[*]'),
      ('milestonesReached', '$.goals[*].milestones[*] ? (@.done == true)'),
      ('vision', '$.pillarVisions[*] ? (!(@.showOnBoard == false))'),
      ('planner', '$.settings.plannedWeeks[*]'),
      ('gtasks', '$.lists[*] ? (@.gtaskListId != null && @.gtaskListId != "")'),
      ('pillars', '$.pillars[*] ? (@.system == null)'),
      ('reminders', '$.habits[*] ? (@.remind == true)'),
      ('gcal', '$.calendar ? (@.connectedAs != null && @.connectedAs != "")'),
      ('calendarErrors',
        '$.calendar ? (@.connectedAs != null && @.connectedAs != "" && @.lastError != null && @.lastError != "")'),
      ('calendars', '$.calendar.sources[*] ? (@.enabled == true && !exists(@.local) && !exists(@.ics))')
    ) part (name, path)
  ),
  dated (name, day) as (
    select 'done', done_on from task, clock where is_done and done_on > (today - 30)::text
    union all select 'added', added_on from task, clock where added_on > (today - 7)::text
    -- Everything that is overdue counts under yesterday.
    union all select 'due', greatest(day, (today - 1)::text) from task, clock
      where is_open and not rests and day is not null
    union all select 'checkins', mark ->> 'date'
    from plan, clock, jsonb_array_elements(jsonb_path_query_array(plan, '$.habitEntries[*] ? (@.state == "done")')) mark
    where mark ->> 'date' > (today - 7)::text
  )
  select
    (select jsonb_object_agg(name, n) from (select name, sum(n) as n from counted group by name) summed where n > 0),
    (
      select jsonb_object_agg(name, days) from (
        select name, jsonb_object_agg(day, n) as days from (
          select name, day, count(*) as n from dated, clock
          -- No clock is more than a day ahead. Due dates are kept for a year, because nobody looks at a plan that was
          -- not written for longer.
          where day ~ '^\d{4}-\d\d-\d\d$' and day < (today + case name when 'due' then 365 else 2 end)::text
          group by name, day
        ) counted_days group by name
      ) named
    );
$$;

create or replace function public.keep_plan_counts() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  counted record;
begin
  begin
    select * into counted from public.count_plan(new.doc);
  exception when others then
    -- A plan is never refused because it can't be counted.
    select null::jsonb as counts, null::jsonb as by_day into counted;
  end;
  insert into public.plan_counts (user_id, bytes, counts, by_day)
  values (new.user_id, octet_length(new.doc::text), coalesce(counted.counts, '{}'), coalesce(counted.by_day, '{}'))
  on conflict (user_id) do update
    set bytes = excluded.bytes, counts = excluded.counts, by_day = excluded.by_day;
  return null;
end;
$$;
create or replace trigger keep_plan_counts after insert or update of doc on public.orvane_store
  for each row execute function public.keep_plan_counts();

-- Counts the plans that were written before there were counts.
insert into public.plan_counts (user_id, bytes, counts, by_day)
select user_id, octet_length(doc::text), coalesce(counts, '{}'), coalesce(by_day, '{}')
from public.orvane_store plan cross join lateral public.count_plan(doc)
where not exists (select from public.plan_counts known where known.user_id = plan.user_id);

-- Compiling such a long query takes seconds, and running it takes none.
create or replace function public.admin_metrics() returns json
language plpgsql stable security definer set search_path = '' set jit = off
as $$
declare
  today date := (now() at time zone 'utc')::date;
  -- Days in plans are compared as text, because some of the days that accounts store don't exist.
  week text := today - 7;
  fortnight text := today - 14;
begin
  perform public.require_admin();
  return (
    with person as (
      select id, (created_at at time zone 'utc')::date as joined,
        (last_sign_in_at at time zone 'utc')::date as signed_in, coalesce(encrypted_password, '') <> '' as has_password
      from auth.users where email_confirmed_at is not null
    ),
    used as materialized (select * from public.active_days where day > today - 30),
    counted as materialized (
      select user_id, name, n::bigint from public.plan_counts, jsonb_each_text(counts) as found (name, n)
    ),
    dated as materialized (
      select user_id, name, day, n::bigint
      from public.plan_counts, jsonb_each(by_day) as found (name, days), jsonb_each_text(days) as of_day (day, n)
    ),
    -- What else is in the plans and on phones, by the account and by the name of what it belongs to.
    part as (
      select user_id, name, n from counted where name not in ('tasks', 'open', 'done')
      union all select user_id, name, n from dated where name = 'checkins' and day > week
      union all select owner_id, 'sharing', 1 from public.shares
      union all select user_id, 'phone', count(distinct session_id) from public.press_devices group by user_id
      union all select user_id, 'phonesUsed', count(distinct session_id) from public.press_devices
        where registered_at > now() - interval '7 days' group by user_id
      union all select user_id, 'widgets', presses + note_edits from public.phone_use where day > today - 30
      union all select user_id, 'presses', presses from public.phone_use where day > today - 7
      union all select user_id, 'noteEdits', note_edits from public.phone_use where day > today - 7
      union all select user_id, 'push', 1 from public.push_subscriptions
      union all select user_id, 'pressesWaiting', 1 from public.reminder_presses
        where pressed_at < now() - interval '1 hour'
    ),
    summed as materialized (
      select name, sum(n) as n, count(distinct user_id) as accounts from part group by name
    ),
    figure (section, key, name) as (values
      ('usage', 'repeating', 'repeating'), ('usage', 'lists', 'lists'), ('usage', 'views', 'views'),
      ('usage', 'notes', 'notes'), ('usage', 'notebooks', 'notebooks'), ('usage', 'habits', 'habits'),
      ('usage', 'checkins_7', 'checkins'), ('usage', 'events', 'events'), ('usage', 'reminders', 'reminders'),
      ('design', 'pillars', 'pillars'), ('design', 'goals', 'goals'), ('design', 'goals_active', 'goalsActive'),
      ('design', 'goals_someday', 'goalsSomeday'), ('design', 'goals_achieved', 'goalsAchieved'),
      ('design', 'vision_items', 'vision'), ('design', 'milestones', 'milestones'),
      ('design', 'milestones_done', 'milestonesReached'),
      ('google', 'connected', 'gcal'), ('google', 'calendars', 'calendars'), ('google', 'task_lists', 'gtasks'),
      ('google', 'errors', 'calendarErrors'),
      ('phone', 'devices', 'phone'), ('phone', 'devices_7', 'phonesUsed'), ('phone', 'presses_7', 'presses'),
      ('phone', 'note_edits_7', 'noteEdits'), ('phone', 'push', 'push'),
      ('health', 'presses_waiting', 'pressesWaiting'), ('health', 'calendar_errors', 'calendarErrors')
    ),
    sections as materialized (
      select section, jsonb_object_agg(key, coalesce(n, 0)) as figures
      from figure left join summed using (name) group by section
    ),
    month as (select (today - 29 + at) as day from generate_series(0, 29) at)
    select json_build_object(
      'at', now(),
      'accounts', (
        select json_build_object(
          'begun', (select count(*) from auth.users),
          'total', count(*),
          'new_today', count(*) filter (where joined = today),
          'new_7', count(*) filter (where joined > today - 7),
          'new_30', count(*) filter (where joined > today - 30),
          'signed_in_today', count(*) filter (where signed_in = today),
          'google', (select count(distinct user_id) from auth.identities where provider = 'google'),
          'email', count(*) filter (where has_password),
          'terms', (select count(distinct user_id) from public.terms_acceptance),
          'active_today', (select count(*) from used where day = today),
          'active_7', (select count(distinct user_id) from used where day > today - 7),
          'active_prev_7', (
            select count(distinct user_id) from used where day > today - 14 and day <= today - 7
          ),
          'active_30', (select count(distinct user_id) from used),
          'not_seen_30', count(*) filter (
            where joined <= today - 30 and not exists (select from used where user_id = person.id)
          )
        ) from person
      ),
      'usage', (
        select json_build_object(
          'tasks', coalesce(sum(n) filter (where name = 'tasks'), 0),
          'open', coalesce(sum(n) filter (where name = 'open'), 0),
          'done', coalesce(sum(n) filter (where name = 'done'), 0)
        )::jsonb from counted
      ) || (
        select json_build_object(
          'done_7', coalesce(sum(n) filter (where name = 'done' and day > week), 0),
          'done_prev_7', coalesce(sum(n) filter (where name = 'done' and day > fortnight and day <= week), 0),
          'added_7', coalesce(sum(n) filter (where name = 'added' and day > week), 0),
          'overdue', coalesce(sum(n) filter (where name = 'due' and day < today::text), 0)
        )::jsonb from dated
      ) || (
        select figures || jsonb_build_object(
          'avg_lists', round((figures ->> 'lists')::numeric / nullif((select count(*) from person), 0), 1)
        ) from sections where section = 'usage'
      ),
      -- How many accounts use each feature.
      'features', (
        select json_object_agg(name, coalesce(accounts, 0))
        from unnest(array[
          'lists', 'notes', 'pin', 'habits', 'gcal', 'pillars', 'repeating', 'planner', 'goals', 'views', 'gtasks',
          'vision', 'phone', 'sharing', 'widgets'
        ]) name left join summed using (name)
      ),
      'design', (select figures from sections where section = 'design'),
      'google', (select figures from sections where section = 'google'),
      'phone', (
        select figures || jsonb_build_object(
          'device_accounts', coalesce((select accounts from summed where name = 'phone'), 0)
        ) from sections where section = 'phone'
      ),
      'sharing', json_build_object(
        'by_kind', (
          select coalesce(json_agg(json_build_object(
            'kind', kind, 'shared', shared, 'members', members, 'waiting', waiting
          ) order by shared desc, kind), '[]')
          from (
            select share.board_kind as kind, count(distinct share.id) as shared,
              count(*) filter (where member.status = 'active') as members,
              count(*) filter (where member.status = 'invited') as waiting
            from public.shares share left join public.share_members member on member.share_id = share.id
            group by share.board_kind
          ) counted
        ),
        'invites_30', (select count(*) from public.share_members where created_at > now() - interval '30 days'),
        -- Whoever has left a share had accepted before.
        'accepted_30', (
          select count(*) from public.share_members
          where created_at > now() - interval '30 days' and status in ('active', 'left')
        )
      ),
      'health', (
        select figures || (
          select jsonb_build_object('avg_bytes', round(avg(bytes)), 'max_bytes', max(bytes)) from public.plan_counts
        ) from sections where section = 'health'
      ),
      'series', json_build_object(
        'signups', (
          select json_agg(json_build_object(
            'day', day, 'n', (select count(*) from person where joined = day)
          ) order by day) from month
        ),
        'active', (
          select json_agg(json_build_object(
            'day', day, 'n', (select count(*) from used where used.day = month.day)
          ) order by day) from month
        ),
        'active_since', (select min(day) from public.active_days)
      )
    )
  );
end;
$$;

create or replace function public.admin_insights() returns json
language plpgsql stable security definer set search_path = ''
as $$
declare
  today date := (now() at time zone 'utc')::date;
begin
  perform public.require_admin();
  return (
    with person as materialized (
      select id, (created_at at time zone 'utc')::date as joined from auth.users where email_confirmed_at is not null
    ),
    -- Who came back in which week after the day on which they joined.
    back as materialized (
      select distinct id, (day - joined + 6) / 7 as week from person join public.active_days on user_id = id
    ),
    cohort as (
      select date_trunc('week', joined)::date as week, id from person where joined > today - 56
    )
    select json_build_object(
      'sources', json_build_object(
        'answers', (
          select coalesce(json_agg(json_build_object('source', source, 'n', n) order by n desc, source), '[]')
          from (
            select source, count(*) as n from public.account_sources where source is not null group by source
          ) answered
        ),
        'other', (
          select coalesce(json_agg(other order by saved_at desc), '[]')
          from public.account_sources where coalesce(other, '') <> ''
        ),
        'noted', (select count(*) from public.account_sources where first_touch is not null),
        -- Those who were invited to a share before they had an account.
        'invited', (
          select count(*) from auth.users invited where email_confirmed_at is not null and exists (
            select from public.share_members member
            where member.email = lower(invited.email) and member.created_at < invited.created_at
          )
        ),
        'direct', (select count(*) from public.account_sources where first_touch ->> 'ref' = ''),
        'refs', (
          select coalesce(json_agg(json_build_object('ref', ref, 'n', n) order by n desc, ref), '[]')
          from (
            select split_part(first_touch ->> 'ref', '/', 1) as ref, count(*) as n from public.account_sources
            where first_touch ->> 'ref' <> '' group by 1 order by 2 desc limit 20
          ) sent
        ),
        'utm', (
          select coalesce(json_agg(json_build_object('utm', utm, 'n', n) order by n desc, utm), '[]')
          from (
            select first_touch ->> 'utm_source' as utm, count(*) as n from public.account_sources
            where first_touch ->> 'utm_source' <> '' group by 1 order by 2 desc limit 20
          ) sent
        )
      ),
      'cohorts', (
        select coalesce(json_agg(json_build_object(
          'week', week, 'n', n,
          -- No number until the week is over for everybody who joined in the same week.
          'w1', case when today >= week + 14 then w1 end,
          'w2', case when today >= week + 21 then w2 end,
          'w4', case when today >= week + 35 then w4 end
        ) order by week desc), '[]')
        from (
          select cohort.week, count(distinct cohort.id) as n,
            count(*) filter (where back.week = 1) as w1,
            count(*) filter (where back.week = 2) as w2,
            count(*) filter (where back.week = 4) as w4
          from cohort left join back on back.id = cohort.id group by cohort.week
        ) weeks
      ),
      'tracked_since', (select min(day) from public.active_days),
      'activation', (
        select json_build_object(
          'eligible', count(*),
          'activated', count(*) filter (where (
            select count(*) from public.active_days where user_id = id and day >= joined and day < joined + 7
          ) >= 3),
          'rule', 'used on 3 of the first 7 days'
        ) from person where joined <= today - 7 and joined > today - 97
      )
    )
  );
end;
$$;

create or replace function public.admin_accounts() returns json
language plpgsql stable security definer set search_path = ''
as $$
declare
  today date := (now() at time zone 'utc')::date;
begin
  perform public.require_admin();
  return (
    with used as (
      select user_id, max(day) as last_active, count(*) filter (where day > today - 30) as days_30,
        count(*) filter (where day > today - 7) as days_7
      from public.active_days group by user_id
    )
    select coalesce(json_agg(json_build_object(
      'email', person.email,
      'joined', (person.created_at at time zone 'utc')::date,
      'last_active', last_active,
      'days_30', coalesce(days_30, 0),
      'days_7', coalesce(days_7, 0),
      'tasks', coalesce((counts -> 'tasks')::int, 0),
      'done_30', (
        select coalesce(sum(n::int), 0) from jsonb_each_text(by_day -> 'done') as done (day, n)
        where day > (today - 30)::text
      ),
      'lists', coalesce((counts -> 'lists')::int, 0),
      'habits', coalesce((counts -> 'habits')::int, 0),
      'notes', coalesce((counts -> 'notes')::int, 0),
      'pillars', coalesce((counts -> 'pillars')::int, 0),
      'google', exists (select from auth.identities where user_id = person.id and provider = 'google'),
      'phone', exists (select from public.press_devices where user_id = person.id),
      'bytes', bytes
    )), '[]')
    from auth.users person
    left join used on used.user_id = person.id
    left join public.plan_counts plan on plan.user_id = person.id
    where person.email_confirmed_at is not null
  );
end;
$$;

-- The newest events of one account or of all, and how many there were of each name: for one account in the last 7 and
-- 45 days and before, for all in the last day and 7 days. Accounts can make up any number of names, so the lists are
-- limited.
create or replace function public.admin_events(p_email text, p_limit int) returns json
language plpgsql stable security definer set search_path = ''
as $$
declare
  wanted uuid := (select id from auth.users where lower(email) = lower(trim(p_email)));
  kept_from timestamptz := now() - interval '45 days';
begin
  perform public.require_admin();
  if p_email is not null and wanted is null then
    return json_build_object('at', now(), 'email', p_email, 'missing', true);
  end if;
  return (
    with event as (select * from public.usage_events where wanted is null or user_id = wanted)
    select json_build_object(
      'at', now(),
      'email', coalesce(p_email, ''),
      'counts', (
        select coalesce(json_agg(json_build_object('name', name, 'd1', d1, 'd7', d7, 'd45', d45)
          order by n desc, name), '[]')
        from (
          select name, count(*) as n, count(*) filter (where at > now() - interval '1 day') as d1,
            count(*) filter (where at > now() - interval '7 days') as d7,
            case when wanted is not null then count(*) end as d45
          from event where at > case when wanted is null then now() - interval '7 days' else kept_from end
          group by name order by n desc, name limit 200
        ) counted
      ),
      'older', (
        select coalesce(json_agg(json_build_object('name', name, 'n', n) order by n desc, name), '[]')
        from (
          select name, sum(n) as n from (
            select name, n from public.past_events where user_id = wanted
            -- Those that will be removed when the account logs the next ones.
            union all select name, 1 from public.usage_events where user_id = wanted and at <= kept_from
          ) past group by name order by n desc, name limit 200
        ) counted
      ),
      'rows', (
        select coalesce(json_agg(json_build_object(
          'at', newest.at, 'email', person.email, 'name', name, 'object_type', object_type,
          'object_id', object_id, 'source', source, 'device', device, 'props', props
        ) order by newest.at desc, newest.id desc), '[]')
        from (select * from event order by at desc, id desc limit least(greatest(p_limit, 1), 1000)) newest
        join auth.users person on person.id = newest.user_id
      )
    )
  );
end;
$$;

revoke execute on function
  public.require_admin(),
  public.countable_plan(json),
  public.count_plan(json),
  public.keep_plan_counts(),
  public.admin_metrics(),
  public.admin_insights(),
  public.admin_accounts(),
  public.admin_events(text, int)
from public, anon, authenticated;
-- Functions that only administrators may call check this first, with the session of the caller.
grant execute on function public.require_admin() to authenticated;
grant execute on function
  public.admin_metrics(),
  public.admin_insights(),
  public.admin_accounts(),
  public.admin_events(text, int)
to authenticated;
