import type { MinuteStamp } from '#foundation/basic-types.ts';
import { currentTimeZone, nowStamp, stampToLocalDate, todayKey } from '#foundation/dates.ts';
import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { recordById } from '#foundation/records.ts';
import {
  alarmActions,
  alarmsAfterNow,
  isAlarmObjectOpen,
  parseReminderKey,
  snoozeMinutes,
} from '#plan/reminders/alarm-rules.ts';
import { alarmsForNextDays, diffAlarms, type NativeAlarm } from '#plan/reminders/native-alarms.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { nativeNotificationPermission } from './permission.ts';
import {
  type PendingAlarm,
  type PhoneAlarm,
  type RemindersPlugin,
  remindersPlugin,
} from './reminders-plugin.ts';
import { noteGivenAlarms } from './rung-alarms.ts';

/** The zone for which the phone's alarms were set: in another one the same minutes are other moments. */
const zoneKey = 'orvane.alarms.zone.v1';

const idsOf = (alarms: readonly { id: number }[]) => alarms.map(({ id }) => id);

async function cancelAlarms(plugin: RemindersPlugin, ids: number[]): Promise<void> {
  if (ids.length > 0) await plugin.cancel({ ids });
}

/** What rings only once: a task at whatever time it has, anything else on each of its days. */
const subjectOf = (key: string) => (/^(task|followup):/.test(key) ? key.slice(0, key.lastIndexOf(':')) : key);

/** From when on the plan reminds of what an alarm is about; nothing when it names no time. */
function timeInPlan(
  { data }: PlanStore,
  { key, kind, objectId }: PendingAlarm,
  wanted: readonly NativeAlarm[],
): MinuteStamp | null | undefined {
  const task = recordById(data.tasks, objectId);
  if (kind === 'followup') return task?.followUpAt;
  if (kind !== 'task' || !task) return wanted.find((alarm) => alarm.key === key)?.at;
  const { remindAt, scheduledFor, scheduledStart } = task;
  return remindAt ?? (scheduledFor && `${scheduledFor}T${scheduledStart ?? '00:00'}`);
}

/**
 * Splits the alarms that the phone has put off into the subjects of those that still stand, and those that don't: what
 * they are about is settled, or the person has moved it further away since.
 */
function sortSnoozed(
  store: PlanStore,
  snoozed: readonly PendingAlarm[],
  wanted: readonly NativeAlarm[],
): { standing: Set<string>; over: PendingAlarm[] } {
  const latest = nowStamp(new Date(Date.now() + snoozeMinutes * 60_000));
  const isOver = (alarm: PendingAlarm) =>
    (timeInPlan(store, alarm, wanted) ?? '').slice(0, latest.length) > latest ||
    !isAlarmObjectOpen(store.data, alarm.kind, alarm.objectId, todayKey());
  const over = snoozed.filter(isOver);
  const standing = snoozed.filter((alarm) => !over.includes(alarm));
  return { standing: new Set(standing.map(({ key }) => subjectOf(key))), over };
}

function toPhoneAlarm({ data }: PlanStore, { at: stamp, ...alarm }: NativeAlarm): PhoneAlarm {
  const { kind, objectId } = parseReminderKey(alarm.key);
  const at = stampToLocalDate(stamp).getTime();
  return { ...alarm, at, stamp, kind, objectId, actions: alarmActions(data, kind, objectId) };
}

async function matchAlarms(store: PlanStore): Promise<void> {
  const plugin = remindersPlugin();
  if (!plugin) return;
  const { alarms: pending } = await plugin.pending();
  if ((await nativeNotificationPermission()) !== 'granted') {
    await cancelAlarms(plugin, idsOf(pending));
    noteGivenAlarms([]);
    return;
  }
  const wanted = alarmsForNextDays(store.data);
  const isSnoozed = ({ snoozed }: PendingAlarm) => snoozed === true;
  const { standing, over } = sortSnoozed(store, pending.filter(isSnoozed), wanted);
  const set = pending
    .filter((alarm) => !isSnoozed(alarm))
    .map(({ stamp: at, ...alarm }) => ({ ...alarm, at }));

  const zone = currentTimeZone();
  const isSameZone = readStoredText(zoneKey) === zone;
  // An alarm whose time has just come is left to ring. What was put off rings once, when the person has said.
  const { cancel, schedule } = diffAlarms(isSameZone ? set : [], wanted);
  await cancelAlarms(plugin, [...idsOf(over), ...(isSameZone ? cancel : idsOf(set))]);
  const alarms = alarmsAfterNow(schedule)
    .filter(({ key }) => !standing.has(subjectOf(key)))
    .map((alarm) => toPhoneAlarm(store, alarm));
  if (alarms.length > 0) await plugin.schedule({ alarms });
  writeStoredText(zoneKey, zone);
  noteGivenAlarms(alarmsAfterNow(wanted));
}

let lastRun: Promise<void> = Promise.resolve();

/** Has the phone hold the alarms that the plan asks for, one call after the other; never fails. */
export function syncNativeAlarms(store: PlanStore): Promise<void> {
  // What fails is set right by the next run.
  lastRun = lastRun.then(() => matchAlarms(store)).catch(() => {});
  return lastRun;
}

/** How many alarms the phone holds; nothing when that can't be found out. */
export async function pendingAlarmCount(): Promise<number | undefined> {
  try {
    return (await remindersPlugin()?.pending())?.alarms.length;
  } catch {
    return undefined;
  }
}
