import './ring-line.css';
import { ringingDevice } from '#device/ringing-device.ts';
import { turnRemindersOn } from '#device/turn-reminders-on.ts';
import type { MinuteStamp } from '#foundation/basic-types.ts';
import { clockText } from '#foundation/dates.ts';
import { type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import type { Task } from '#plan/document/task-types.ts';
import { type AskedRing, reminderForDeadline, ringObstacle } from '#plan/reminders/ring-obstacles.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A line that says when something rings, or why it doesn't. */
function ringNote(text: string, ...controls: Child[]): HTMLElement {
  const line = makeDiv('ring-line', makeSpan('', text), controls);
  line.role = 'status';
  return line;
}

/**
 * The line below a time or a reminder that says why it doesn't ring on this device as asked. If it does, the line says
 * when something rings that has no reminder of its own.
 */
export function ringLine(store: PlanStore, ring: AskedRing | undefined): HTMLElement | undefined {
  if (!ring) return undefined;
  return part('ring', () => {
    const obstacle = ringObstacle(store.data, ring, ringingDevice());
    const text = obstacle ? [ring.countsFrom, obstacle.text].filter(Boolean).join(' ') : ring.usual;
    if (!text) return undefined;
    const turnOn = () => void turnRemindersOn(store);
    return ringNote(text, obstacle?.canTurnOn && makeButton('ring-on', turnOn, 'Turn on'));
  });
}

/** The line below a deadline of a task without a reminder. With one press, it gets one for that day. */
export function deadlineRingLine(
  { data }: PlanStore,
  task: Parameters<typeof reminderForDeadline>[1] & Pick<Task, 'remindAt'>,
  remind: (at: MinuteStamp) => void,
): HTMLElement | undefined {
  if (task.remindAt) return undefined;
  const at = reminderForDeadline(data, task);
  const label = at && `Remind me at ${clockText(at.slice(11))}`;
  return ringNote('Deadlines don’t ring.', label && makeButton('ring-on', () => remind(at), label));
}
