import { deviceTimeZone, minutesOf, weekdayOf } from '#foundation/dates.ts';
import { isPrivateItem } from '#plan/assistant/assistant-access.ts';
import { refDisplayName } from '#plan/assistant/assistant-refs.ts';
import { emptyPlan, withAllCollections } from '#plan/document/empty-plan.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { AssistantRoutine } from '#plan/document/settings-types.ts';
import { reminderDevices, reminderOnDevice } from '#plan/reminders/reminder-settings.ts';
import { notify } from '../announcements.ts';
import type { Database } from '../database.ts';
import { keepLooking } from '../keep-looking.ts';
import { replyTo } from './replies.ts';

/** How many minutes after its time a check-in is still sent. */
const patience = 10;

/** The day and time of a person. Who follows their device sits at this machine, as nobody else is served. */
function timeOf({ settings }: PlanDocument, now: Date): [day: string, clock: string] {
  const timeZone = settings.timeZone ?? deviceTimeZone();
  const format = new Intl.DateTimeFormat('sv', { timeZone, dateStyle: 'short', timeStyle: 'short' });
  const [day = '', clock = ''] = format.format(now).split(' ');
  return [day, clock];
}

/** The check-ins that the Assistant begins now. */
export function dueCheckIns(plan: PlanDocument, now: Date): AssistantRoutine[] {
  const {
    routinesOn,
    paused,
    routines = [],
    quietFrom = '21:00',
    quietTo = '07:00',
  } = plan.settings.coach ?? {};
  if (!routinesOn || paused) return [];
  const [today, clock] = timeOf(plan, now);
  const isQuiet =
    quietFrom <= quietTo ? clock >= quietFrom && clock < quietTo : clock >= quietFrom || clock < quietTo;
  const weekday = weekdayOf(today);
  return routines.filter(({ on, at, every, days, day }) => {
    const isItsDay = every === 'week' ? day === weekday : days.length === 0 || days.includes(weekday);
    const late = minutesOf(clock) - minutesOf(at);
    return on && !isQuiet && isItsDay && late >= 0 && late < patience;
  });
}

/** What the Assistant says when it begins a check-in. */
export function checkInText(plan: PlanDocument, { topics }: AssistantRoutine, today: string): string {
  const names = topics
    .filter(({ kind, id }) => !isPrivateItem(plan.settings.coach, kind, id))
    .map((topic) => `“${refDisplayName(plan, topic)}”`);
  const question =
    names.length > 0
      ? `How is it going with ${new Intl.ListFormat('en').format(names)}?`
      : 'How is it going?';
  return `${question}\n\n${replyTo({ message: 'What is on today?', plan, today }).text}`;
}

/** From now on, begins conversations at the times that people have chosen. Returns a function that ends this. */
export function keepCheckingIn(database: Database): () => Promise<void> {
  return keepLooking('A check-in could not be sent:', async () => {
    const rows = await database.asHost((sql) =>
      sql<{ person: string; doc: PlanDocument }>(
        `select user_id as person, doc from public.orvane_store where doc::text like '%"routinesOn":true%'`,
      ),
    );
    const now = new Date();
    for (const { person, doc } of rows) {
      const plan = withAllCollections({ ...emptyPlan(), ...doc });
      const [today] = timeOf(plan, now);
      for (const routine of dueCheckIns(plan, now)) {
        const body = checkInText(plan, routine, today);
        const isNew = await database.asHost(async (sql) => {
          const [begun] = await sql(
            `insert into stand_in.check_ins (user_id, routine, day) values ($1, $2, $3)
             on conflict do nothing returning day`,
            [person, routine.id, today],
          );
          if (!begun) return false;
          await sql(
            `insert into stand_in.assistant_messages (user_id, direction, body) values ($1, 'out', $2)`,
            [person, body],
          );
          return true;
        });
        const devices = reminderDevices.filter(({ id }) => reminderOnDevice(plan, 'assistant', id));
        if (isNew) {
          await notify(
            database,
            [person],
            { title: routine.name, body, link: '#chat' },
            devices.map(({ id }) => id),
          );
        }
      }
    }
  });
}
