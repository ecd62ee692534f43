import { plural } from '#foundation/text.ts';
import './no-schedule-row.css';
import { latest } from '#foundation/records.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { doNotScheduleZone } from '#plan/calendar/zones.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * The setting for the hours in which nothing is scheduled. It shows how many there are a week, and opens their editor.
 */
export function noScheduleZoneRow(store: PlanStore): HTMLElement {
  const zone = doNotScheduleZone(store.data);
  const count = zone?.windows?.length ?? 0;
  const edit =
    zone &&
    makeButton(
      'mini-btn',
      () => openScreen('openZoneEditor', store, { block: latest(store.data.timeBlocks, zone) }),
      'Edit',
    );
  const text = count ? `${plural(count, 'window')} a week` : 'None';
  return settingsRow('Do not schedule', makeDiv('no-schedule', text, edit));
}
