import './ring-line.css';
import { ringingDevice } from '#device/ringing-device.ts';
import { turnRemindersOn } from '#device/turn-reminders-on.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { type AskedRing, ringObstacle } from '#plan/reminders/ring-obstacles.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The line below a time or a reminder that says why it doesn't ring on this device as asked, if it doesn't. */
export function ringLine(store: PlanStore, ring: AskedRing | undefined): HTMLElement | undefined {
  if (!ring) return undefined;
  return part('ring', () => {
    const obstacle = ringObstacle(store.data, ring, ringingDevice());
    if (!obstacle) return undefined;
    const turnOn = () => void turnRemindersOn(store);
    const button = obstacle.canTurnOn && makeButton('ring-on', turnOn, 'Turn on');
    const line = makeDiv('ring-line', makeSpan('', obstacle.text), button);
    line.role = 'status';
    return line;
  });
}
