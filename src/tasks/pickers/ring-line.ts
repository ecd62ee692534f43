import './ring-line.css';
import { ringingDevice } from '#device/ringing-device.ts';
import { turnRemindersOn } from '#device/turn-reminders-on.ts';
import { type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { type AskedRing, ringObstacle } from '#plan/reminders/ring-obstacles.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A line that says why something doesn't ring. */
export function ringNote(text: string, ...controls: Child[]): HTMLElement {
  const line = makeDiv('ring-line', makeSpan('', text), controls);
  line.role = 'status';
  return line;
}

/**
 * The line below a time or a reminder that says why it doesn't ring on this device as asked. There is none if it does.
 */
export function ringLine(store: PlanStore, ring: AskedRing | undefined): HTMLElement | undefined {
  if (!ring) return undefined;
  return part('ring', () => {
    const obstacle = ringObstacle(store.data, ring, ringingDevice());
    if (!obstacle) return undefined;
    const turnOn = () => void turnRemindersOn(store);
    return ringNote(obstacle.text, obstacle.canTurnOn && makeButton('ring-on', turnOn, 'Turn on'));
  });
}
