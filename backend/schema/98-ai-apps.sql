-- Outside AI apps that people have connected with their plans: what each of them may do there, and what it has changed.
-- The server that speaks with these apps adds the rows of both tables, and keeps to what was granted.

create table if not exists public.ai_apps (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  client_id text not null,
  client_name text not null,
  redirect_host text not null,
  -- Only the digest of the key that the app was given.
  digest text not null unique,
  scope text not null check (scope in ('read', 'create', 'write', 'custom')),
  -- A level for each area, where they are not all the same.
  kinds jsonb check (
    case scope
      when 'custom' then coalesce(
        jsonb_typeof(kinds) = 'object'
          and not kinds @? 'strict $.* ? (!(@ == "none" || @ == "read" || @ == "create" || @ == "write"))',
        false
      )
      else kinds is null
    end
  ),
  created_at timestamptz not null default now(),
  last_used_at timestamptz,
  -- Kept so that the person can connect it again.
  revoked_at timestamptz
);
create index if not exists ai_apps_by_user on public.ai_apps (user_id);

create table if not exists public.ai_app_changes (
  id uuid primary key default gen_random_uuid(),
  app_id uuid not null references public.ai_apps (id) on delete cascade,
  summary text not null,
  -- What the application needs to undo the change; null when it can't be undone.
  undo jsonb,
  at timestamptz not null default now(),
  undone_at timestamptz
);
create index if not exists ai_app_changes_newest on public.ai_app_changes (app_id, at desc);

-- People can only reach their own rows, through the procedures.
alter table public.ai_apps enable row level security;
alter table public.ai_app_changes enable row level security;
revoke all on public.ai_apps, public.ai_app_changes from public, anon, authenticated;
grant select, insert, update on public.ai_apps, public.ai_app_changes to service_role;

create or replace function public.agent_list() returns table (
  id uuid, client_name text, redirect_host text, created_at timestamptz, last_used_at timestamptz, scope text, kinds jsonb
)
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform public.require_two_step();
  return query
    select app.id, app.client_name, app.redirect_host, app.created_at, app.last_used_at, app.scope, app.kinds
    from public.ai_apps app where app.user_id = auth.uid() and app.revoked_at is null order by app.created_at desc;
end;
$$;

create or replace function public.agent_set_access(p_id uuid, p_scope text, p_kinds jsonb) returns boolean
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_two_step();
  update public.ai_apps set scope = p_scope, kinds = p_kinds
  where id = p_id and user_id = auth.uid() and revoked_at is null;
  return found;
end;
$$;

-- Disconnects an app, or connects it again as it was.
create or replace function public.agent_revoke(p_id uuid, p_on boolean) returns boolean
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_two_step();
  update public.ai_apps set revoked_at = case when not p_on then now() end where id = p_id and user_id = auth.uid();
  return found;
end;
$$;

create or replace function public.agent_activity_list(p_limit int) returns table (
  id uuid, summary text, client_name text, at timestamptz, undone_at timestamptz, undo jsonb
)
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform public.require_two_step();
  return query
    select change.id, change.summary, app.client_name, change.at, change.undone_at, change.undo
    from public.ai_app_changes change join public.ai_apps app on app.id = change.app_id
    where app.user_id = auth.uid() order by change.at desc limit least(greatest(p_limit, 1), 100);
end;
$$;

-- Notes that the person has undone a change.
create or replace function public.agent_activity_undone(p_id uuid) returns boolean
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.require_two_step();
  update public.ai_app_changes change set undone_at = coalesce(change.undone_at, now())
  from public.ai_apps app where change.id = p_id and app.id = change.app_id and app.user_id = auth.uid();
  return found;
end;
$$;

revoke execute on function
  public.agent_list(),
  public.agent_set_access(uuid, text, jsonb),
  public.agent_revoke(uuid, boolean),
  public.agent_activity_list(int),
  public.agent_activity_undone(uuid)
from public, anon, authenticated;
grant execute on function
  public.agent_list(),
  public.agent_set_access(uuid, text, jsonb),
  public.agent_revoke(uuid, boolean),
  public.agent_activity_list(int),
  public.agent_activity_undone(uuid)
to authenticated;
