import '#assistant/settings/assistant-settings.css';
import type { Weekday } from '#foundation/basic-types.ts';
import { shortDayNames } from '#foundation/dates.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { selectControl, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { checkInSlots } from '#plan/assistant/check-in-words.ts';
import type { CheckInPrefs } from '#plan/document/settings-types.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Changes that haven't been saved yet. */
let changed: Partial<CheckInPrefs> = {};
onLeavePage(() => {
  changed = {};
});

const weekdays = shortDayNames.map((label, day) => ({ id: String(day), label }));

/** The settings for messages that the Assistant starts by itself: whether it does, and at which times. */
export function renderCheckInSettings(store: PlanStore): HTMLElement[] {
  const { enabled } = store.checkInPrefs;
  const flip = () => store.setCheckInPrefs({ enabled: !enabled });
  const start = switchRow({ label: 'Let Assistant start conversations', on: enabled, flip });
  if (!enabled) return [start];

  const prefs = { ...store.checkInPrefs, ...changed };
  const save = makeButton(
    'mini-btn',
    () => {
      store.setCheckInPrefs(changed);
      changed = {};
      save.disabled = true;
    },
    'Save',
  );
  save.disabled = Object.keys(changed).length === 0;
  const change = (changes: Partial<CheckInPrefs>) => {
    changed = { ...changed, ...changes };
    save.disabled = false;
  };
  const rows = checkInSlots.flatMap(({ id, label }) => {
    if (id === 'own') return [];
    const attached = store.checkIns.filter(({ status, slot }) => status === 'active' && slot === id).length;
    const time = buildElement('input', {
      class: 'cmp-input',
      type: 'time',
      value: prefs[id] ?? '',
      'aria-label': `${label} time`,
      onInput: () => change({ [id]: time.value || null }),
    });
    const day =
      id === 'weekly' &&
      selectControl('Day of the weekly message', String(prefs.weeklyDay), weekdays, (picked) =>
        change({ weeklyDay: Number(picked) as Weekday }),
      );
    const count = attached > 0 && makeSpan('assistant-hint', `${attached} attached`);
    return settingsRow(label, makeDiv('check-in-time wrap-row', count, day, time));
  });
  return [start, ...rows, makeDiv('check-in-save', save)];
}
