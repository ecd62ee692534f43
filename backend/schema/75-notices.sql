-- What the backend has to tell a person. It appears under their bell until they have read it.

create table if not exists public.notifications (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  type text not null,
  text text not null,
  -- A web address, "#" and a page, or something in the plan.
  link text,
  created_at timestamptz not null default now(),
  read_at timestamptz
);

alter table public.notifications
  -- When it was also e-mailed, which happens only once.
  add column if not exists emailed_at timestamptz,
  -- For notices that appear under the bell without the backend.
  add column if not exists only_by_email boolean not null default false;

create index if not exists notifications_newest on public.notifications (user_id, created_at desc);

alter table public.notifications enable row level security;
revoke all on public.notifications from public, anon, authenticated;
grant select, update (read_at) on public.notifications to authenticated;
grant insert on public.notifications to service_role;

drop policy if exists "own notices" on public.notifications;
create policy "own notices" on public.notifications for all to authenticated
  using (user_id = (select auth.uid()) and not only_by_email and (select public.two_step_ok()));

-- What a person wants to be e-mailed about. People without a row have the defaults.
create table if not exists public.notify_prefs (
  user_id uuid primary key default auth.uid() references auth.users (id) on delete cascade,
  email_shared boolean not null default true,
  email_assigned boolean not null default false,
  email_mention boolean not null default false,
  email_updates boolean not null default true,
  updated_at timestamptz not null default now()
);

alter table public.notify_prefs enable row level security;
revoke all on public.notify_prefs from public, anon, authenticated;
grant select, insert, update on public.notify_prefs to authenticated;

drop policy if exists "own choices" on public.notify_prefs;
create policy "own choices" on public.notify_prefs for all to authenticated
  using (user_id = (select auth.uid()) and (select public.two_step_ok()))
  with check (user_id = (select auth.uid()) and (select public.two_step_ok()));
