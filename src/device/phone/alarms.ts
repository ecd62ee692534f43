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
import { remindedTask } from '#plan/reminders/reminded-tasks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { nativeNotificationPermission } from './permission.ts';
import {
  type PendingAlarm,
  type PhoneAlarm,
  type RemindersPlugin,
  remindersPlugin,
} from './reminders-plugin.ts';
import { givenAlarms, noteGivenAlarms } from './rung-alarms.ts';

/**
 * The storage key for the time zone in which the phone's alarms were set. In another zone, the same times are different
 * moments.
 */
const zoneKey = 'orvane.alarms.zone.v1';

const idsOf = (alarms: readonly { id: number }[]) => alarms.map(({ id }) => id);

async function cancelAlarms(plugin: RemindersPlugin, ids: number[]): Promise<void> {
  if (ids.length > 0) await plugin.cancel({ ids });
}

/**
 * What an alarm is about. A task only rings once, at whatever time it has. Everything else rings on each of its days.
 */
const subjectOf = (key: string) => (/^(task|followup):/.test(key) ? key.slice(0, key.lastIndexOf(':')) : key);

/** The time from which the plan reminds of the subject of an alarm. Undefined if it has no time. */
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
 * Splits the alarms that the phone has snoozed into those that are still valid and those that are over. An alarm is
 * over if its subject was completed, or if the person has since moved it to a later time. Returns their subjects.
 */
function sortSnoozed(
  store: PlanStore,
  snoozed: readonly PendingAlarm[],
  wanted: readonly NativeAlarm[],
): { standing: Set<string>; over: PendingAlarm[] } {
  const latest = nowStamp(new Date(Date.now() + snoozeMinutes * 60_000));
  const isOpen = ({ kind, objectId }: PendingAlarm) =>
    kind === 'task'
      ? remindedTask(store.data, objectId, new Date()) !== undefined
      : isAlarmObjectOpen(store.data, kind, objectId, todayKey());
  const isOver = (alarm: PendingAlarm) =>
    (timeInPlan(store, alarm, wanted) ?? '').slice(0, latest.length) > latest || !isOpen(alarm);
  const over = snoozed.filter(isOver);
  const standing = snoozed.filter((alarm) => !over.includes(alarm));
  return { standing: new Set(standing.map(({ key }) => subjectOf(key))), over };
}

function toPhoneAlarm({ data }: PlanStore, { at: stamp, isLate, ...alarm }: NativeAlarm): PhoneAlarm {
  const { kind, objectId } = parseReminderKey(alarm.key);
  const at = isLate ? Date.now() : stampToLocalDate(stamp).getTime();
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
  // Alarms that are due right now aren't set again, so that they can ring. A snoozed alarm rings once, at the time that
  // the person has chosen.
  const { cancel, schedule } = diffAlarms(isSameZone ? set : [], wanted);
  await cancelAlarms(plugin, [...idsOf(over), ...(isSameZone ? cancel : idsOf(set))]);
  const given = givenAlarms();
  const hasRung = ({ key, at }: NativeAlarm) => given[key] === at && !set.some((held) => held.key === key);
  const late = schedule.filter((alarm) => alarm.isLate && !hasRung(alarm));
  const alarms = [...late, ...alarmsAfterNow(schedule)]
    .filter(({ key }) => !standing.has(subjectOf(key)))
    .map((alarm) => toPhoneAlarm(store, alarm));
  if (alarms.length > 0) await plugin.schedule({ alarms });
  writeStoredText(zoneKey, zone);
  noteGivenAlarms([...late, ...alarmsAfterNow(wanted)]);
}

let lastRun: Promise<void> = Promise.resolve();

/** Sets the phone's alarms as the plan requires. Calls run one after the other, and never fail. */
export function syncNativeAlarms(store: PlanStore): Promise<void> {
  // If this fails, the next call corrects it.
  lastRun = lastRun.then(() => matchAlarms(store)).catch(() => {});
  return lastRun;
}

/** The number of alarms that are set on the phone. Undefined if it can't be determined. */
export async function pendingAlarmCount(): Promise<number | undefined> {
  try {
    return (await remindersPlugin()?.pending())?.alarms.length;
  } catch {
    return undefined;
  }
}
