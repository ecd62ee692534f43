import { makeButton } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { switchRow } from '#foundation/ui/setting-rows.ts';
import { isSideWindowOpen, openSideWindow, type SidePane, settingsRow } from '#foundation/ui/side-window.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderPlaceListsPick } from '#tasks/pickers/lists-on-pages-picker.ts';
import { weekendsShown } from './shown-days.ts';

const windowKey = 'calendar:page';

type Switch = 'calendarWeekends' | 'calendarTaskPanel' | 'showHiddenEvents';

function settingRows(store: PlanStore): SidePane['body'] {
  const { settings } = store.data;
  const row = (label: string, key: Switch, on: boolean) =>
    switchRow({
      label,
      on,
      flip: () => store.updateSettings({ [key]: !on }),
    });
  return [
    row('Weekends', 'calendarWeekends', weekendsShown(store.data)),
    row('Tasks', 'calendarTaskPanel', settings.calendarTaskPanel !== false),
    settingsRow('Lists', renderPlaceListsPick(store, 'calendar'), { wide: true }),
    (settings.hiddenEvents ?? []).length > 0 &&
      row('Hidden events', 'showHiddenEvents', settings.showHiddenEvents === true),
  ];
}

/** The button that opens the settings of the calendar page. */
export function renderCalendarGear(store: PlanStore): HTMLElement {
  const open = () =>
    openSideWindow({
      key: windowKey,
      draw: () => ({
        kind: 'Page',
        name: 'Calendar',
        panes: [{ id: 'general', label: 'General', body: settingRows(store) }],
      }),
    });
  const isOpen = isSideWindowOpen(windowKey);
  const gear = makeButton(
    isOpen ? 'icon-btn cal-gear on' : 'icon-btn cal-gear',
    open,
    buildIcon(iconPaths.gear, 16),
  );
  gear.title = 'Calendar Settings';
  gear.ariaLabel = 'Calendar Settings';
  return gear;
}
