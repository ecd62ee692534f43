import { hueColor } from '#foundation/hue-colours.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { huePicker } from '#foundation/ui/colours.ts';
import { configNote } from '#foundation/ui/setting-rows.ts';
import { openSideWindow, settingsRow } from '#foundation/ui/side-window.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { calendarRow } from './source-row.ts';
import { sourceWindowKey } from './source-settings.ts';

// In the list of calendars, the person's tasks look like another calendar.
const name = 'Your tasks';
const shows = 'Show your tasks';
const windowKey = sourceWindowKey('tasks');

const areShown = ({ data }: PlanStore) => data.settings.calendarTasks !== false;

/** Returns the function that shows the tasks if they are hidden now, and otherwise hides them. */
function flipper(store: PlanStore): () => void {
  const calendarTasks = !areShown(store);
  return () => store.updateSettings({ calendarTasks });
}

/** Opens the settings for tasks on the calendar. */
export function openTaskCalendarSettings(store: PlanStore): void {
  openSideWindow({
    key: windowKey,
    draw: () => {
      const picker = huePicker({
        value: store.data.settings.taskHue,
        inherit: 'Match the pillar',
        onPick: (taskHue) => store.updateSettings({ taskHue }),
      });
      const body = [
        settingsRow('Shown on the calendar', [
          buildSwitchSelect({ label: shows, on: areShown(store), flip: flipper(store) }),
          configNote('Tasks with a day or a time, beside your events.'),
        ]),
        settingsRow('Color', [picker, configNote('Match the pillar, or one color for all your tasks.')], {
          wide: true,
        }),
      ];
      return { kind: 'Calendar', name, panes: [{ id: 'general', label: 'General', body }] };
    },
  });
}

/** The row for the person's tasks in the list of calendars. */
export function taskCalendarRow(store: PlanStore): HTMLElement {
  const { taskHue } = store.data.settings;
  return calendarRow({
    name,
    shows,
    isOn: areShown(store),
    colour: typeof taskHue === 'number' ? hueColor(taskHue) : undefined,
    windowKey,
    flip: flipper(store),
    openSettings: () => openTaskCalendarSettings(store),
  });
}
