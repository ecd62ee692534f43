-- Pictures and attachments: a private bucket with one folder per account, named for its id.

insert into storage.buckets (id, name, public, file_size_limit)
values ('photos', 'photos', false, 10 * 1024 * 1024)
on conflict (id) do update set public = excluded.public, file_size_limit = excluded.file_size_limit;

drop policy if exists "own photos after both steps" on storage.objects;
create policy "own photos after both steps" on storage.objects for all to authenticated
  using (
    bucket_id = 'photos'
    and (storage.foldername(name))[1] = (select auth.uid())::text
    and (select public.two_step_ok())
  )
  with check (
    bucket_id = 'photos'
    and (storage.foldername(name))[1] = (select auth.uid())::text
    and (select public.two_step_ok())
  );

-- Which of some pictures the account doesn't have, so that a device that still has them can upload them again. To a
-- session without the second step, all of them would seem to be missing.
create or replace function public.missing_photos(p_ids text[]) returns text[]
language sql stable set search_path = ''
as $$
  select coalesce(array_agg(id), '{}') from unnest(p_ids) id
  where public.two_step_ok() and not exists (
    select from storage.objects where bucket_id = 'photos' and name = auth.uid() || '/' || id
  );
$$;

revoke execute on function public.missing_photos(text[]) from public, anon;
grant execute on function public.missing_photos(text[]) to authenticated;
