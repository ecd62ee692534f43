import type { IsoTime } from '#foundation/basic-types.ts';
import { readStoredJson, removeStoredKey, storedKeys, writeStoredJson } from '#foundation/device-storage.ts';
import { randomId } from '#plan/document/ids.ts';
import { schemaVersion } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { shortlyBefore } from '#plan/document/stamps.ts';
import type { PlanOrigin, StoredState } from '#store/stored-plan.ts';
import { sessionKey, storedSession } from './account/session.ts';
import type { PlanWrites } from './backend-client.ts';
import { forgetUnsentEvents } from './google/unsent-events.ts';
import { forgetShares } from './sharing/share-storage.ts';

/** The state of the plan on this device in relation to the account. Shared by all tabs. */
export interface SyncMeta {
  /** Identifies this browser. It stays the same after signing out. */
  deviceId: string;
  /** The account that the plan on this device belongs to. */
  userId: string | null;
  /** Changes whenever another account's plan replaces this one, so that no tab continues with the old one. */
  planId?: string;
  /** Whether the plan has changes that the account doesn't have, and since when. */
  dirty: boolean;
  dirtySince: IsoTime | null;
  lastSyncedAt: IsoTime | null;
  /** When the plan and the account were last known to be equal, by this device's clock. */
  agreedAt?: IsoTime;
}

/** The storage key of the sync meta. */
export const syncMetaKey = 'orvane.sync.v1';

/** The storage keys of a person's data apart from the plan, including text that they have typed but not added yet. */
const personalKeys: readonly string[] = [
  'orvane.account.ending',
  'orvane.account.unwantedApp',
  'orvane.announcement.draft',
  'orvane.assistant.draft',
  'orvane.capture.draft',
  'orvane.event.draft',
  'orvane.feedback.draft',
  'orvane.comments.begun',
  'orvane.google.granted.v1',
  'orvane.lastCalendar.v1',
  'orvane.mentionsTold',
  'orvane.newlist.draft',
  'orvane.notes.begun',
  'orvane.notices.v1',
  'orvane.photos.new.v1',
  'orvane.photos.pending.v1',
  'orvane.photos.refused.v1',
  'orvane.photos.released.v1',
  'orvane.photos.sent.v1',
  'orvane.quickadd.draft',
  'orvane.shared.draft',
];

/** The initial state of a device without an account. */
export const freshSyncMeta = {
  userId: null,
  dirty: false,
  dirtySince: null,
  lastSyncedAt: null,
} as const satisfies Partial<SyncMeta>;

function newDeviceId(): string {
  const letters = Array.from({ length: 8 }, () => Math.floor(Math.random() * 36).toString(36));
  return `dev-${letters.join('')}${Date.now().toString(36)}`;
}

/**
 * Creates the id for the next plan on this device. It consists of a random part, a consecutive number, and the id of
 * the user.
 */
export function nextPlanId(userId: string | null): string {
  return `${randomId('plan')}.${turnOf(readSyncMeta().planId) + 1}.${userId ?? ''}`;
}

const turnOf = (planId = ''): number => Number(planId.split('.')[1]) || 0;

/** The owner of a plan, according to its id. Null if it belongs to no account. */
const ownerOf = (planId: string): string | null => planId.split('.')[2] || null;

/**
 * Restores the sync meta for the plan that is stored on the device. After the browser was killed, the meta may be
 * outdated: it may still belong to the person who was signed in before.
 */
export function recallPlan(planId: string | undefined): void {
  const { deviceId, planId: known } = readSyncMeta();
  if (planId === undefined || turnOf(planId) <= turnOf(known)) return;
  const userId = ownerOf(planId);
  if (storedSession()?.userId !== userId) removeStoredKey(sessionKey);
  writeSyncMeta({ ...freshSyncMeta, deviceId, userId, planId });
}

/** Reads the shared sync meta. A device without one gets a new id. */
export function readSyncMeta(): SyncMeta {
  const stored = readStoredJson<SyncMeta>(syncMetaKey);
  return { ...freshSyncMeta, ...stored, deviceId: stored?.deviceId || newDeviceId() };
}

/**
 * Stores a small value that syncing can't work without. If there is no room, copies from earlier conflicts are deleted.
 */
export function writeSharedJson(key: string, value: unknown): void {
  if (writeStoredJson(key, value)) return;
  pruneKeptCopies(0);
  writeStoredJson(key, value);
}

export function writeSyncMeta(meta: SyncMeta): void {
  writeSharedJson(syncMetaKey, meta);
}

/** Decides what a cycle does. `remoteRev` is the account's revision, or null if it has no plan yet. */
export function decideSync(
  { origin, isAhead }: Pick<StoredState, 'origin' | 'isAhead'>,
  remoteRev: number | null,
): 'idle' | 'push' | 'take in' {
  if (remoteRev === null) return 'push';
  if (remoteRev !== origin?.rev) return 'take in';
  return isAhead ? 'push' : 'idle';
}

const keptWrites = 20;

/** The latest writes that a plan is based on, after a device has written it. */
export function writesWith(writes: PlanWrites = {}, device: string, at: IsoTime): PlanWrites {
  const { [device]: _, ...others } = writes;
  return Object.fromEntries([...Object.entries(others).slice(1 - keptWrites), [device, at]]);
}

/**
 * Whether the account's plan is based on a write of this browser. Only the time has to match, because a killed browser
 * may have lost its device id.
 */
export function hasWrite(known: PlanWrites, { at, writes = {} }: PlanOrigin): boolean {
  return Object.entries(writes).some(([device, time]) => time === at && known[device] === time);
}

/** The revision of the next write. */
export function nextRev(origin: Pick<PlanOrigin, 'rev'> | undefined, remoteRev: number | null): number {
  return Math.max(origin?.rev ?? 0, remoteRev ?? 0) + 1;
}

/**
 * The maximum time between the first time stamp of an operation and the moment when its edit is noticed, in
 * milliseconds.
 */
const editMs = 1000;

/**
 * The time for a merge at which both plans are considered to have been equal.
 *
 * Tabs save a moment after an edit. One of them may have synced with the account while an edit in another tab was still
 * being saved. This edit must not count as synced.
 */
export function agreedTime({ agreedAt, lastSyncedAt, dirtySince }: SyncMeta): IsoTime | null {
  const agreed = agreedAt ?? lastSyncedAt;
  const edited = dirtySince && shortlyBefore(dirtySince, editMs);
  return agreed && edited && edited < agreed ? edited : agreed;
}

const keptCopyPrefix = 'orvane.data.v1.kept.';

/** Deletes the copies from conflicts, except for the latest ones. */
export function pruneKeptCopies(keep: number): void {
  for (const key of storedKeys(keptCopyPrefix).sort().reverse().slice(keep)) removeStoredKey(key);
}

/** Deletes a person's data apart from the plan from the device, so that the next person doesn't find it. */
export function forgetPerson(): void {
  for (const key of personalKeys) removeStoredKey(key);
  forgetShares();
  forgetUnsentEvents();
  pruneKeptCopies(0);
}

/** Stores a copy of the plan before a conflict is merged, and returns its key. Undefined if there is no room. */
export function keepCopy(plan: PlanDocument): string | undefined {
  const key = keptCopyPrefix + new Date().toISOString().replace(/[:.]/g, '-');
  for (const others of [1, 0]) {
    pruneKeptCopies(others);
    if (writeStoredJson(key, plan)) return key;
  }
  return undefined;
}

/** Throws if a plan was saved by a newer build, because this one would damage it, or if it isn't a plan at all. */
export function refuseStrangePlan({ version, pillars }: Partial<PlanDocument>): void {
  if (!Array.isArray(pillars)) throw new Error('What your account holds can’t be read as a plan.');
  if ((version ?? 0) <= schemaVersion) return;
  throw new Error('A newer version of Orvane saved this account. Reload to update — nothing here is lost.');
}
