/*
 * Checks that a manual sync also runs the engine for shared lists, even with neither an account
 * sync nor Google present.
 */
import { expect, test } from 'vitest';
import { ben, makeMember, makeRecord, makeShare, me, startSharing } from '#kit/sharing.ts';
import { makeStore } from '#kit/stores.ts';
import { syncNow } from './sync-now.ts';

test('syncing now also brings what others have written on a shared list', async () => {
  const share = makeShare('s-food', 'l-food', { owner_id: ben });
  const records = [makeRecord(share.id, 'Milk')];
  const self = makeMember(share.id, 'me@example.org', { user_id: me });
  const { engine } = await startSharing(makeStore(), [share], [self], records);
  // Added after the engine has started, so its first load can't have brought this record.
  records.push(makeRecord(share.id, 'Bread'));
  await syncNow({ sync: undefined, google: undefined });
  expect(engine.st.records[share.id]?.map(({ data }) => data.title)).toEqual(['Milk', 'Bread']);
});
