import ICAL from 'ical.js';
import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isArchivedItem, isSecludedItem } from '#plan/lists/lists-on-pages.ts';
import { KnownZone } from './known-zone.ts';

const everything = 'all';

/**
 * The open tasks of a stored plan that have a day, of one list or of all, as a calendar that other programs subscribe
 * to.
 */
export function taskCalendar(plan: string, scope: string): string {
  const document: PlanDocument = JSON.parse(plan);
  const { tasks, lists, settings } = document;
  const calendar = new ICAL.Component('vcalendar');
  const list = lists.find(({ id }) => id === scope);
  for (const [name, value] of [
    ['version', '2.0'],
    ['prodid', '-//Orvane//Tasks//EN'],
    ['calscale', 'GREGORIAN'],
    ['method', 'PUBLISH'],
    ['x-wr-calname', plainText(list ? `Orvane: ${list.name}` : 'Orvane')],
    ['x-published-ttl', 'PT1H'],
  ] as const) {
    calendar.addPropertyWithValue(name, value);
  }
  const zone = settings.timeZone ? new KnownZone(settings.timeZone) : undefined;
  // What is archived or secluded is only told by a link to its list alone.
  const isTold = (task: Task) =>
    scope === everything
      ? !isArchivedItem(document, task) && !isSecludedItem(document, { task })
      : task.listId === scope;
  const shown = tasks.filter((task) => task.status === 'open' && isTold(task));
  for (const task of shown) {
    const event = eventOf(task, zone);
    if (event) calendar.addSubcomponent(event);
  }
  // A calendar must not be empty.
  if (calendar.getAllSubcomponents().length === 0) calendar.addSubcomponent(worldTime());
  return `${calendar.toString()}\r\n`;
}

function eventOf(task: Task, zone: ICAL.Timezone | undefined): ICAL.Component | undefined {
  const { id, title, scheduledFor, scheduledStart, deadline, deadlineTime, estimateMin } = task;
  const day = scheduledFor ?? deadline;
  if (!day) return undefined;
  const clock = scheduledFor ? scheduledStart : deadlineTime;
  const event = new ICAL.Component('vevent');
  event.addPropertyWithValue('uid', `${id}@orvane`);
  event.addPropertyWithValue(
    'dtstamp',
    ICAL.Time.fromJSDate(new Date(task.updatedAt ?? task.createdAt), true),
  );
  event.addPropertyWithValue('summary', plainText(title));
  event.addPropertyWithValue('dtstart', clock ? timeOf(day, clock, zone) : ICAL.Time.fromDateString(day));
  if (clock) event.addPropertyWithValue('duration', ICAL.Duration.fromSeconds(Math.max(estimateMin, 1) * 60));
  else event.addPropertyWithValue('transp', 'TRANSPARENT');
  return event;
}

/**
 * A time on the plan's clock. If the plan follows the clock of the device, the time has no zone, and everybody who
 * reads the calendar sees it on their own clock.
 */
function timeOf(day: DayKey, clock: ClockTime, zone: ICAL.Timezone | undefined): ICAL.Time {
  const time = ICAL.Time.fromDateTimeString(`${day}T${clock}:00`);
  if (!zone) return time;
  time.zone = zone;
  return time.convertToZone(ICAL.Timezone.utcTimezone);
}

function plainText(text: string): string {
  return text.replace(/\p{Cc}+/gu, ' ').trim();
}

function worldTime(): ICAL.Component {
  const zone = new ICAL.Component('vtimezone');
  zone.addPropertyWithValue('tzid', 'UTC');
  const standard = new ICAL.Component('standard');
  standard.addPropertyWithValue('dtstart', ICAL.Time.fromDateTimeString('1970-01-01T00:00:00'));
  standard.addPropertyWithValue('tzoffsetfrom', ICAL.UtcOffset.fromSeconds(0));
  standard.addPropertyWithValue('tzoffsetto', ICAL.UtcOffset.fromSeconds(0));
  zone.addSubcomponent(standard);
  return zone;
}
