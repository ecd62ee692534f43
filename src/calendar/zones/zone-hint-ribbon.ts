import './zone-hint-ribbon.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { isToday, minutesNow, padClock } from '#foundation/dates.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { zonesOf } from '#plan/calendar/zones.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openZoneEditor } from './zone-editor.ts';

const [firstHour, lastHour] = [9, 21];

/** Suggests creating a first dedicated zone, until there is one or the person has dismissed the hint. */
export function zoneHintRibbon(store: PlanStore, day: DayKey): HTMLElement | undefined {
  if (store.data.settings.timeBlockHintOff || zonesOf(store.data).some(({ dns }) => !dns)) return undefined;
  const open = () => {
    const nextHour = isToday(day) ? Math.ceil(minutesNow() / 60) : firstHour;
    const hour = Math.min(lastHour, Math.max(firstHour, nextHour));
    const [start, end] = [hour, Math.min(23, hour + 2)].map((each) => padClock(each * 60));
    openZoneEditor(store, { seed: { date: day, ...(start && { start }), ...(end && { end }) } });
  };
  const dismiss = makeButton('icon-btn', () => store.updateSettings({ timeBlockHintOff: true }), '×');
  dismiss.ariaLabel = 'Don’t offer dedicated zones';
  return makeDiv('zone-hint', makeButton('zone-hint-add', open, '+ Dedicated zone'), dismiss);
}
