/*
 * Stores, returns and deletes files as rows of a database table. Each route first requires a
 * session and then runs its statement as that caller, so the database rules decide which rows it
 * reaches. Files are found by bucket and by a name made of folder and file.
 */
import type { Database } from './database.ts';
import { json, Refusal, type Routes } from './exchange.ts';
import type { Sessions } from './sessions.ts';

/**
 * A row as the download reads it; "cache" is the cache-control header from the upload, or null
 * without one.
 */
interface StoredFile {
  type: string;
  cache: string | null;
  content: Uint8Array;
}

/** Files in buckets. The rules of the schema decide whose they are. */
export function storageRoutes(database: Database, sessions: Sessions): Routes {
  return {
    'POST /storage/v1/object/:/:/:': async (call, bucket = '', folder, file) => {
      const claims = await sessions.require(call);
      // The bucket is read as the host, because its limit applies whatever the caller may see. An
      // unknown bucket gives no row and so a 404.
      const [limits] = await database.asHost((sql) =>
        sql<{ largest: number | null }>(
          'select file_size_limit::float8 as largest from storage.buckets where id = $1',
          [bucket],
        ),
      );
      if (!limits) throw notFound();
      // A file of exactly the largest size is still accepted, and null means no limit.
      if (limits.largest !== null && call.body.length > limits.largest) {
        throw new Refusal(413, { error: 'Payload too large', message: 'The file is larger than allowed.' });
      }
      const name = `${folder}/${file}`;
      // Without this header, storing under an existing name is a conflict and not a replacement.
      const replace = call.headers['x-upsert'] === 'true';
      await database.asCaller(claims, (sql) =>
        sql(
          `insert into storage.objects (bucket_id, name, type, cache_control, content)
           values ($1, $2, $3, $4, $5)
           ${replace ? 'on conflict (bucket_id, name) do update set type = excluded.type, cache_control = excluded.cache_control, content = excluded.content' : ''}`,
          [
            bucket,
            name,
            call.headers['content-type'] ?? 'application/octet-stream',
            call.headers['cache-control'] ?? null,
            call.body,
          ],
        ),
      );
      return json({ Key: `${bucket}/${name}` });
    },

    'GET /storage/v1/object/authenticated/:/:/:': async (call, bucket, folder, file) => {
      const claims = await sessions.require(call);
      const [found] = await database.asCaller(claims, (sql) =>
        sql<StoredFile>(
          `select type, cache_control as cache, content from storage.objects where bucket_id = $1 and name = $2`,
          [bucket, `${folder}/${file}`],
        ),
      );
      if (!found) throw notFound();
      // Only a plain number of seconds is used: "3600" gives "private, max-age=3600", while null
      // or "max-age=3600" gives "no-store".
      const age = /^\d+$/.test(found.cache ?? '') ? `private, max-age=${found.cache}` : 'no-store';
      return {
        status: 200,
        headers: { 'content-type': found.type, 'cache-control': age },
        body: found.content,
      };
    },

    'DELETE /storage/v1/object/:/:/:': async (call, bucket, folder, file) => {
      const claims = await sessions.require(call);
      // The deleted names are returned because a delete that matches nothing is no error. An empty
      // list means that the file is missing or hidden from the caller.
      const gone = await database.asCaller(claims, (sql) =>
        sql('delete from storage.objects where bucket_id = $1 and name = $2 returning name', [
          bucket,
          `${folder}/${file}`,
        ]),
      );
      if (gone.length === 0) throw notFound();
      return json({ message: 'Successfully deleted' });
    },
  };
}

/**
 * A missing file and one that the rules hide get the same answer, so it does not reveal which
 * files exist.
 */
function notFound(): Refusal {
  return new Refusal(404, { error: 'not_found', message: 'Object not found' });
}
