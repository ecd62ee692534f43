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

-- Removes what an earlier version of this file had.
drop function if exists public.missing_photos(text[]);
