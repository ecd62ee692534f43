import type { IsoTime } from '#foundation/basic-types.ts';
import { readStoredJson, removeStoredKey, storedKeys, writeStoredJson } from '#foundation/device-storage.ts';
import { randomId } from '#plan/document/ids.ts';
import { schemaVersion } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { shortlyBefore } from '#plan/document/stamps.ts';
import type { PlanOrigin, StoredState } from '#store/stored-plan.ts';
import type { PlanWrites } from './backend-client.ts';
import { forgetUnsentEvents } from './google/unsent-events.ts';
import { sessionKey, storedSession } from './session.ts';
import { forgetShares } from './share-storage.ts';

/** How the plan on this device stands to the one in the account. All tabs share it. */
export interface SyncMeta {
  /** Names this browser; it stays through sign-outs. */
  deviceId: string;
  /** The account whose plan lies here. */
  userId: string | null;
  /** Renewed whenever another account's plan takes the place of this one, so that no tab goes on with the old. */
  planId?: string;
  /** Whether the plan here has changes that the account lacks, and since when. */
  dirty: boolean;
  dirtySince: IsoTime | null;
  lastSyncedAt: IsoTime | null;
  /** When both were last known to be the same, by this device's clock. */
  agreedAt?: IsoTime;
}

/** Where it is kept. */
export const syncMetaKey = 'orvane.sync.v1';

/** Where the device keeps what is one person's beside the plan: what they typed and have not added yet included. */
const personalKeys: readonly string[] = [
  'orvane.account.ending',
  'orvane.announcement.draft',
  'orvane.assistant.draft',
  'orvane.capture.draft',
  'orvane.event.draft',
  'orvane.feedback.draft',
  'orvane.comments.begun',
  'orvane.google.granted.v1',
  'orvane.lastCalendar.v1',
  'orvane.mentionSeen',
  'orvane.newlist.draft',
  'orvane.notes.begun',
  'orvane.notices.v1',
  'orvane.photos.new.v1',
  'orvane.photos.pending.v1',
  'orvane.photos.refused.v1',
  'orvane.photos.released.v1',
  'orvane.photos.sent.v1',
  'orvane.quickadd.draft',
];

/** How a device stands to an account that it knows nothing of. */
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

/** Names the next plan that comes to this device: after a random part it tells the how-manyth it is, and whose. */
export function nextPlanId(userId: string | null): string {
  return `${randomId('plan')}.${turnOf(readSyncMeta().planId) + 1}.${userId ?? ''}`;
}

const turnOf = (planId = ''): number => Number(planId.split('.')[1]) || 0;

/** Whose plan it is, by its name; `null` for nobody's. */
const ownerOf = (planId: string): string | null => planId.split('.')[2] || null;

/**
 * Goes on with the plan that lies on the device. A browser that was killed may have forgotten that it came there, and
 * that whoever was signed in before has left.
 */
export function recallPlan(planId: string | undefined): void {
  const { deviceId, planId: known } = readSyncMeta();
  if (planId === undefined || turnOf(planId) <= turnOf(known)) return;
  const userId = ownerOf(planId);
  if (storedSession()?.userId !== userId) removeStoredKey(sessionKey);
  writeSyncMeta({ ...freshSyncMeta, deviceId, userId, planId });
}

/** What the tabs last left; a device that keeps nothing gets a new name. */
export function readSyncMeta(): SyncMeta {
  const stored = readStoredJson<SyncMeta>(syncMetaKey);
  return { ...freshSyncMeta, ...stored, deviceId: stored?.deviceId || newDeviceId() };
}

/** Writes something small that syncing can't do without, if need be at the cost of the copies kept at conflicts. */
export function writeSharedJson(key: string, value: unknown): void {
  if (writeStoredJson(key, value)) return;
  pruneKeptCopies(0);
  writeStoredJson(key, value);
}

export function writeSyncMeta(meta: SyncMeta): void {
  writeSharedJson(syncMetaKey, meta);
}

/** What a cycle does, given the account's revision; `null` when the account has no plan yet. */
export function decideSync(
  { origin, isAhead }: Pick<StoredState, 'origin' | 'isAhead'>,
  remoteRev: number | null,
): 'idle' | 'push' | 'take in' {
  if (remoteRev === null) return 'push';
  if (remoteRev !== origin?.rev) return 'take in';
  return isAhead ? 'push' : 'idle';
}

const keptWrites = 20;

/** The writes that a plan goes back to once a device has written it. */
export function writesWith(writes: PlanWrites = {}, device: string, at: IsoTime): PlanWrites {
  const { [device]: _, ...others } = writes;
  return Object.fromEntries([...Object.entries(others).slice(1 - keptWrites), [device, at]]);
}

/** Whether an account's writes have one of this browser in them. Since then a kill may have cost it its name. */
export function hasWrite(known: PlanWrites, { at, writes = {} }: PlanOrigin): boolean {
  return Object.entries(writes).some(([device, time]) => time === at && known[device] === time);
}

/** The revision of the next write. */
export function nextRev(origin: Pick<PlanOrigin, 'rev'> | undefined, remoteRev: number | null): number {
  return Math.max(origin?.rev ?? 0, remoteRev ?? 0) + 1;
}

/** More than an operation takes from its first stamp to the moment when its edit is noticed. */
const editMs = 1000;

/**
 * The agreed time for a merge.
 *
 * Tabs save moments after an edit. One of them may have agreed with the account while an edit in another was on its
 * way, and that edit must not look as if it had been agreed to.
 */
export function agreedTime({ agreedAt, lastSyncedAt, dirtySince }: SyncMeta): IsoTime | null {
  const agreed = agreedAt ?? lastSyncedAt;
  const edited = dirtySince && shortlyBefore(dirtySince, editMs);
  return agreed && edited && edited < agreed ? edited : agreed;
}

const keptCopyPrefix = 'orvane.data.v1.kept.';

/** Removes the copies kept at conflicts but the newest few. */
export function pruneKeptCopies(keep: number): void {
  for (const key of storedKeys(keptCopyPrefix).sort().reverse().slice(keep)) removeStoredKey(key);
}

/** Removes what the device keeps of a person beside the plan, so that the next one does not find it. */
export function forgetPerson(): void {
  for (const key of personalKeys) removeStoredKey(key);
  forgetShares();
  forgetUnsentEvents();
  pruneKeptCopies(0);
}

/** Sets the plan aside as it is before a conflict is merged; gives the copy's key, or none when there is no room. */
export function keepCopy(plan: PlanDocument): string | undefined {
  const key = keptCopyPrefix + new Date().toISOString().replace(/[:.]/g, '-');
  for (const others of [1, 0]) {
    pruneKeptCopies(others);
    if (writeStoredJson(key, plan)) return key;
  }
  return undefined;
}

/** Stops before a plan that a newer build has written, which this one would damage, and before what is none. */
export function refuseStrangePlan({ version, pillars }: Partial<PlanDocument>): void {
  if (!Array.isArray(pillars)) throw new Error('What your account holds can’t be read as a plan.');
  if ((version ?? 0) <= schemaVersion) return;
  throw new Error('A newer version of Orvane saved this account. Reload to update — nothing here is lost.');
}
