import { ringingDevice } from '#device/ringing-device.ts';
import { clockText, shortDayOrYear } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { cutText } from '#foundation/text.ts';
import { toastLifetime } from '#foundation/ui/timings.ts';
import { choicesToast } from '#foundation/ui/toasts.ts';
import type { Task } from '#plan/document/task-types.ts';
import { ringObstacle, ringOfTask } from '#plan/reminders/ring-obstacles.ts';
import { describeRepeatRule } from '#plan/tasks/repeat-words.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { taskAddedText } from './typed-task.ts';

const longestTitle = 60;

/** A task that was added from a line, and what was understood of that. */
interface Added {
  id: string;
  title: string;
  when: string;
  at: number;
  step: PlanStore['lastUndo'];
}

/** What the message on the page says. Empty after it has gone. */
let shown: readonly Added[] = [];

/**
 * When a task is planned, how it repeats and when it reminds, if the line said so: "Thu Oct 15 at 3 PM, every Thursday".
 * If that time is over or at night, or the line names none, it also says that it won't ring.
 */
function whenText({ data }: PlanStore, task: Task, line: SmartAddResult): string {
  const { scheduledFor: day, scheduledStart: start, remindAt, repeat } = task;
  if (!line.scheduledFor && !line.repeat && !line.remind) return '';
  const ring = ringOfTask(data, task);
  const obstacle = ring && !ring.isSilent && ringObstacle(data, ring, ringingDevice());
  const time = day && shortDayOrYear(day) + (start ? ` at ${clockText(start)}` : '');
  const rule = repeat && describeRepeatRule(repeat, day).replace(/^E/, 'e');
  const [ringDay = '', ringClock] = (line.remind && remindAt?.split('T')) || [];
  const isAtStart = ringDay === day && ringClock === start;
  const reminder =
    ringClock &&
    !isAtStart &&
    `reminder ${ringDay === day ? '' : `${shortDayOrYear(ringDay)} `}at ${clockText(ringClock)}`;
  const when = [time, rule, reminder].filter(Boolean).join(', ');
  if (obstacle && !obstacle.canTurnOn) return `${when}. ${obstacle.text}`;
  return day && !start && !remindAt ? `${when}, without a reminder` : when;
}

/** Says that a task was added from a line, and what was understood of that: "Task added: Thu Oct 15 at 3 PM". */
export function addedText(store: PlanStore, task: Task, line: SmartAddResult): string {
  return [taskAddedText(store, task), whenText(store, task, line)].filter(Boolean).join(': ');
}

function show(store: PlanStore, tasks: readonly Added[]): void {
  const newest = tasks.at(-1);
  if (!newest) return;
  const lines = tasks.map(({ title, when }) => (when ? `${title}: ${when}` : title));
  const says = taskAddedText(store, recordById(store.data.tasks, newest.id));
  const text =
    tasks.length > 1 ? [says.replace('Task', 'Tasks'), ...lines].join('\n') : `${says}: ${newest.when}`;
  const forget = () => {
    shown = [];
  };
  const open = () => {
    forget();
    openScreen('openTaskWindow', store, newest.id);
  };
  const undo = () => {
    forget();
    store.undoThis(newest.step);
    show(store, tasks.slice(0, -1));
  };
  const choices = [
    { label: 'Open it', run: open },
    { label: 'Undo', run: undo },
  ];
  choicesToast(text, choices, toastLifetime, forget);
  shown = tasks;
}

/**
 * Says which day and repetition were understood of a line that has just become a task, because nothing has shown that
 * before. What an earlier message says stays until there was time to read it. Returns whether there was anything to say.
 */
export function tellUnderstood(store: PlanStore, id: string, line: SmartAddResult): boolean {
  const task = recordById(store.data.tasks, id);
  if (!task) return false;
  const now = Date.now();
  const unread = shown.filter(({ when, at }) => when && now - at < toastLifetime);
  const when = whenText(store, task, line);
  if (!when && !unread.length) return false;
  show(store, [
    ...unread,
    { id, title: cutText(task.title, longestTitle), when, at: now, step: store.lastUndo },
  ]);
  return true;
}
