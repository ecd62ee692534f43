import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, durationLabel, shortDayLabel, todayKey } from '#foundation/dates.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { showFieldError, textInput } from '#foundation/ui/fields.ts';
import { type SelectChoice, selectControl } from '#foundation/ui/setting-rows.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { buildPillarLinker } from '#tasks/pillar-chips.ts';

const daysOffered = 14;
const durations = [15, 30, 45, 60, 90, 120, 150, 180, 240, 300, 360, 480].map(
  (minutes): SelectChoice => ({ id: String(minutes), label: durationLabel(minutes) }),
);

/** Opens a sheet that logs time for something that was neither a task nor an event. */
export function openLogTimeSheet(store: PlanStore, options: { pillarId?: string } = {}): void {
  const today = todayKey();
  let day: DayKey = today;
  let minutes = 60;
  let pillarId = options.pillarId ?? userPillars(store.data)[0]?.id;

  const title = textInput('Add title');
  title.ariaLabel = 'What';
  const log = () => {
    if (!title.value.trim()) {
      showFieldError(title, 'Say what it was');
      return;
    }
    store.logTime({ title: title.value, day, minutes, pillarId: pillarId ?? null });
    close();
  };
  title.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    log();
  });

  const days = Array.from({ length: daysOffered }, (_, back): SelectChoice => {
    const id = addDays(today, -back);
    return { id, label: ['Today', 'Yesterday'][back] ?? shortDayLabel(id) };
  });
  const pillar = makeDiv('');
  const drawPillar = () =>
    pillar.replaceChildren(
      buildPillarLinker(store, pillarId, (picked) => {
        pillarId = picked;
        drawPillar();
      }),
    );
  drawPillar();

  const close = openSheet({
    kind: 'log-time-back',
    head: buildElement('h2', null, 'Log it'),
    body: [
      settingsRow('What', makeDiv('', title)),
      settingsRow(
        'Day',
        selectControl('Day', day, days, (picked) => {
          day = picked;
        }),
      ),
      settingsRow(
        'Time',
        selectControl('Time', String(minutes), durations, (picked) => {
          minutes = Number(picked);
        }),
      ),
      settingsRow('Linked to', pillar),
      makeDiv(
        'key-sheet-foot',
        makeButton('mini-btn', () => close(), 'Close'),
        makeButton('mini-btn is-main', log, 'Log it'),
      ),
    ],
    focus: title,
  });
}
