-- Who agreed to which version of the terms, and when. Rows are only ever added.

create table if not exists public.terms_acceptance (
  id bigint generated always as identity primary key,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  terms_version text not null,
  accepted_at timestamptz not null default now()
);

create index if not exists terms_acceptance_newest on public.terms_acceptance (user_id, accepted_at desc);

alter table public.terms_acceptance enable row level security;
revoke all on public.terms_acceptance from public, anon, authenticated;
grant select, insert (user_id, terms_version) on public.terms_acceptance to authenticated;

drop policy if exists "own acceptances" on public.terms_acceptance;
create policy "own acceptances" on public.terms_acceptance for all to authenticated
  using (user_id = (select auth.uid()))
  with check (user_id = (select auth.uid()));
