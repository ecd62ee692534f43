-- What an administrator writes once and sends to many people: under their bells, by e-mail, or both. The server that
-- sends it calls `take_announcement`, either at once or when `due_announcements` lists it, and `finish_announcement` at
-- the end.

create table if not exists public.announcements (
  id uuid primary key default gen_random_uuid(),
  title text not null check (length(trim(title)) between 1 and 120),
  body text not null check (length(trim(body)) between 1 and 1000),
  link text check (link ~ '^(https://|#)\S+$'),
  channels text not null check (channels in ('app', 'email', 'both')),
  -- Who gets it: {"activity", "test", "testers"}.
  audience jsonb not null,
  send_at timestamptz not null,
  sent_at timestamptz,
  status text not null default 'scheduled' check (status in ('scheduled', 'sending', 'sent', 'canceled')),
  -- How many people it reached: {"app", "email"}.
  counts jsonb,
  created_at timestamptz not null default now()
);
alter table public.announcements enable row level security;
revoke all on public.announcements from public, anon, authenticated;

-- The accounts that pass all filters. Without a list of testers, everybody counts as one.
create or replace function public.announcement_audience(aud jsonb)
returns table (id uuid, email text, takes_updates boolean)
language sql stable security definer set search_path = ''
as $$
  select person.id, person.email, coalesce(prefs.email_updates, true)
  from auth.users person
  left join public.notify_prefs prefs on prefs.user_id = person.id
  cross join lateral (
    select
      person.created_at > now() - interval '90 days' or exists (
        select from public.active_days active
        where active.user_id = person.id and active.day > (now() at time zone 'utc')::date - 90
      ) as is_active,
      jsonb_typeof(aud -> 'testers') is distinct from 'array' or aud -> 'testers' ? lower(person.email) as is_tester
  ) facts
  where person.email_confirmed_at is not null
    and case aud ->> 'activity' when 'active' then is_active when 'inactive' then not is_active else true end
    and case aud ->> 'test' when 'on' then is_tester when 'off' then not is_tester else true end;
$$;

create or replace function public.admin_announce_count(aud jsonb) returns json
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform public.require_admin();
  return (
    select json_build_object(
      'match', count(*),
      'total', (select count(*) from auth.users where email_confirmed_at is not null),
      -- Browsers that accept notifications count as phones do.
      'phone', (
        select count(*) from (
          select user_id from public.push_devices union all select user_id from public.push_subscriptions
        ) device where user_id in (select id from public.announcement_audience(aud))
      ),
      'email', count(*) filter (where takes_updates),
      'optout', count(*) filter (where not takes_updates)
    ) from public.announcement_audience(aud)
  );
end;
$$;

create or replace function public.admin_announce_list() returns json
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform public.require_admin();
  return (
    select coalesce(json_agg(newest order by created_at desc), '[]')
    from (select * from public.announcements order by created_at desc limit 100) newest
  );
end;
$$;

-- Stores a new announcement, or a change to one that is still waiting. Without a time it is due at once.
create or replace function public.admin_announce_save(p jsonb) returns json
language plpgsql security definer set search_path = ''
as $$
declare
  saved public.announcements;
begin
  perform public.require_admin();
  if p ->> 'id' is null then
    -- Somebody who got no answer tries again. If the first attempt was stored, the announcement would otherwise reach
    -- everybody twice.
    select * into saved from public.announcements
    where created_at > now() - interval '10 minutes' and status <> 'canceled'
      and title = p ->> 'title' and body = p ->> 'body' and link is not distinct from p ->> 'link'
      and channels = p ->> 'channels' and audience = p -> 'audience'
      and send_at = coalesce((p ->> 'send_at')::timestamptz, created_at);
    if saved.id is null then
      insert into public.announcements (title, body, link, channels, audience, send_at)
      values (
        p ->> 'title', p ->> 'body', p ->> 'link', p ->> 'channels', p -> 'audience',
        coalesce((p ->> 'send_at')::timestamptz, now())
      )
      returning * into saved;
    end if;
  else
    update public.announcements
    set title = p ->> 'title', body = p ->> 'body', link = p ->> 'link', channels = p ->> 'channels',
      audience = p -> 'audience', send_at = coalesce((p ->> 'send_at')::timestamptz, now())
    where id = (p ->> 'id')::uuid and status = 'scheduled'
    returning * into saved;
    if saved.id is null then
      raise exception 'It has gone out or was cancelled meanwhile.';
    end if;
  end if;
  return row_to_json(saved);
end;
$$;

create or replace function public.admin_announce_cancel(p_id uuid) returns void
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_admin();
  update public.announcements set status = 'canceled' where id = p_id and status = 'scheduled';
  if not found then
    raise exception 'It has gone out or was cancelled meanwhile.';
  end if;
end;
$$;

-- The text under the bell.
create or replace function public.announcement_notice(title text, body text) returns text
language sql immutable set search_path = ''
as $$ select trim(title) || ' — ' || trim(body) $$;

create or replace function public.due_announcements() returns setof uuid
language sql stable security definer set search_path = ''
as $$ select id from public.announcements where status = 'scheduled' and send_at <= now() order by send_at $$;

-- Puts an announcement under the bells, and returns it with those to whom it has to be sent. Each one goes out only
-- once, because a second call no longer finds it waiting.
create or replace function public.take_announcement(p_id uuid) returns json
language plpgsql security definer set search_path = ''
as $$
declare
  taken public.announcements;
  people uuid[];
  addresses text[];
begin
  update public.announcements set status = 'sending' where id = p_id and status = 'scheduled'
  returning * into taken;
  if taken.id is null then
    return null;
  end if;
  select
    coalesce(array_agg(id) filter (where taken.channels <> 'email'), '{}'),
    coalesce(array_agg(email) filter (where taken.channels <> 'app' and takes_updates), '{}')
  into people, addresses from public.announcement_audience(taken.audience);
  insert into public.notifications (user_id, type, text, link)
  select id, 'announcement', public.announcement_notice(taken.title, taken.body), taken.link from unnest(people) id;
  return json_build_object(
    'title', taken.title, 'body', taken.body, 'link', taken.link, 'people', people, 'addresses', addresses
  );
end;
$$;

create or replace function public.finish_announcement(p_id uuid, p_counts jsonb) returns void
language sql security definer set search_path = ''
as $$ update public.announcements set status = 'sent', sent_at = now(), counts = p_counts where id = p_id $$;

revoke execute on function
  public.announcement_audience(jsonb),
  public.admin_announce_count(jsonb),
  public.admin_announce_list(),
  public.admin_announce_save(jsonb),
  public.admin_announce_cancel(uuid),
  public.announcement_notice(text, text),
  public.due_announcements(),
  public.take_announcement(uuid),
  public.finish_announcement(uuid, jsonb)
from public, anon, authenticated;
grant execute on function
  public.admin_announce_count(jsonb),
  public.admin_announce_list(),
  public.admin_announce_save(jsonb),
  public.admin_announce_cancel(uuid)
to authenticated;
grant execute on function
  public.announcement_notice(text, text),
  public.due_announcements(),
  public.take_announcement(uuid),
  public.finish_announcement(uuid, jsonb)
to service_role;
