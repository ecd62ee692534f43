import '#assistant/settings/assistant-settings.css';
import type { Weekday } from '#foundation/basic-types.ts';
import { shortDayNames } from '#foundation/dates.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { selectControl, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { checkInSlots } from '#plan/assistant/check-in-words.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { settledField } from '#tasks/settled-field.ts';

const weekdays = shortDayNames.map((label, day) => ({ id: String(day), label }));

/** The settings for messages that the Assistant starts by itself: whether it does, and at which times. */
export function renderCheckInSettings(store: PlanStore): HTMLElement[] {
  const prefs = store.checkInPrefs;
  const { enabled } = prefs;
  const flip = () => store.setCheckInPrefs({ enabled: !enabled });
  const start = switchRow({ label: 'Let Assistant start conversations', on: enabled, flip });
  if (!enabled) return [start];

  const rows = checkInSlots.flatMap(({ id, label }) => {
    if (id === 'own') return [];
    const attached = store.data.checkIns.filter(
      ({ status, slot }) => status === 'active' && slot === id,
    ).length;
    const time = settledField('time', prefs[id], `${label} time`, (picked) =>
      store.setCheckInPrefs({ [id]: picked }),
    );
    const day =
      id === 'weekly' &&
      selectControl('Day of the weekly message', String(prefs.weeklyDay), weekdays, (picked) =>
        store.setCheckInPrefs({ weeklyDay: Number(picked) as Weekday }),
      );
    const count = attached > 0 && makeSpan('assistant-hint', `${attached} attached`);
    return settingsRow(label, makeDiv('check-in-time', count, day, time));
  });
  return [start, ...rows];
}
