import { buildCheckList } from '#foundation/ui/choices.ts';
import { selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { openSideWindow, type SidePane, settingsRow } from '#foundation/ui/side-window.ts';
import { calendarName, calendarSources, sourceShownIn } from '#plan/calendar/calendar-sources.ts';
import type { PlannerPrefs, PlanViewConfig } from '#plan/document/settings-types.ts';
import { sortedPillars } from '#plan/goals/pillars.ts';
import {
  comingUpKinds,
  type DayPlanTab,
  dayPlanTabs,
  plannerSettings,
  plannerTabShown,
  planViewConfig,
} from '#plan/planning/planner-prefs.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderListsPick, renderPlaceListsPick } from '#tasks/pickers/lists-on-pages-picker.ts';
import { renderPlanReminderSettings } from './plan-reminders.ts';

type Rows = SidePane['body'];

const wide = { wide: true };

/** Changes how the planners for days and for weeks choose their tasks. */
function changeViews(store: PlanStore, changes: Partial<PlanViewConfig>): void {
  const { data } = store;
  const changed = (view: string) => ({ ...planViewConfig(data, view), ...changes });
  store.updateSettings({
    planViews: { ...data.settings.planViews, today: changed('today'), week: changed('week') },
  });
}

function changePlanner(store: PlanStore, changes: Partial<PlannerPrefs>): void {
  store.updateSettings({ planner: { ...store.data.settings.planner, ...changes } });
}

function sourceRows(store: PlanStore): Rows {
  const { data } = store;
  const { pillarIds = [], todayShows } = planViewConfig(data, 'today');
  const listsNow = () => {
    const { boards, boardIds = [] } = planViewConfig(data, 'today');
    return { mode: boards, ids: boardIds };
  };
  const { calendarsOff } = plannerSettings(data);
  const change = (changes: Partial<PlanViewConfig>) => changeViews(store, changes);

  const calendars = calendarSources(data)
    .filter((source) => sourceShownIn(source))
    .map((source) => ({ id: source.id, label: calendarName(source) }));
  const shown = calendars.map(({ id }) => id).filter((id) => !calendarsOff.includes(id));
  const pillars = sortedPillars(data).map(({ id, name }) => ({ id, label: name }));
  return [
    settingsRow(
      'Calendars',
      buildCheckList('Calendars', calendars, shown, (picked) =>
        changePlanner(store, {
          calendarsOff: calendars.map(({ id }) => id).filter((id) => !picked.includes(id)),
        }),
      ),
      wide,
    ),
    settingsRow(
      'Lists',
      renderListsPick(
        data,
        listsNow,
        ({ mode, ids }) => change({ boards: mode === 'pick' ? 'pick' : 'all', boardIds: ids }),
        ['all', 'pick'],
      ),
      wide,
    ),
    pillars.length > 0 &&
      settingsRow(
        'Pillars',
        buildCheckList('Pillars', pillars, pillarIds, (picked) => changeViews(store, { pillarIds: picked })),
        wide,
      ),
    selectRow(
      'Planned list shows',
      todayShows,
      [
        { id: 'all', label: 'Everything on the day' },
        { id: 'sources', label: 'Only these' },
      ],
      (id) => change({ todayShows: id }),
    ),
    settingsRow('Clean up looks at', renderPlaceListsPick(store, 'cleanup'), wide),
  ];
}

const offers = [
  { id: 'suggested', label: 'Upcoming' },
  { id: 'noDate', label: 'No date' },
  { id: 'someday', label: 'Someday' },
] as const;

function tabRows(store: PlanStore): Rows {
  const { data } = store;
  const config = planViewConfig(data, 'today');
  const isShown = (tab: DayPlanTab) => plannerTabShown(data, tab) && (tab !== 'overdue' || config.overdue);
  const flip = (tab: DayPlanTab, isOn: boolean) => () => {
    const others = plannerSettings(data).tabsOff.filter((id) => id !== tab);
    if (isOn) changePlanner(store, { tabsOff: [...others, tab] });
    else {
      if (tab === 'overdue' && !config.overdue) changeViews(store, { overdue: true });
      changePlanner(store, { tabsOff: others });
    }
  };
  const suggestsFrom = () =>
    settingsRow(
      'Suggests from',
      buildCheckList(
        'Suggests from',
        offers,
        offers.map(({ id }) => id).filter((id) => config[id]),
        (picked) => changeViews(store, Object.fromEntries(offers.map(({ id }) => [id, picked.includes(id)]))),
      ),
      wide,
    );
  return dayPlanTabs.flatMap(({ id, label }) => {
    const on = isShown(id);
    return [
      switchRow({ label, on, onWord: 'Shown', offWord: 'Hidden', flip: flip(id, on) }),
      id === 'suggested' && suggestsFrom(),
    ];
  });
}

const spans = [7, 14, 30].map((days) => ({ id: String(days), label: `${days} days` }));

function comingRows(store: PlanStore): Rows {
  const { comingOn, comingKinds, comingDays } = plannerSettings(store.data);
  const change = (changes: Partial<PlannerPrefs>) => changePlanner(store, changes);
  const pickKinds = (picked: readonly string[]) =>
    changePlanner(store, {
      comingKinds: comingUpKinds.map(({ id }) => id).filter((id) => picked.includes(id)),
    });
  return [
    switchRow({
      label: 'Coming up',
      on: comingOn,
      onWord: 'Shown',
      offWord: 'Hidden',
      flip: () => change({ comingOn: !comingOn }),
    }),
    comingOn && settingsRow('Shows', buildCheckList('Shows', comingUpKinds, comingKinds, pickKinds), wide),
    comingOn &&
      selectRow('How far ahead', String(comingDays), spans, (id) => change({ comingDays: Number(id) })),
  ];
}

/** Opens the settings of the planner. */
export function openPlannerSettings(store: PlanStore): void {
  openSideWindow({
    key: 'planner',
    draw: () => ({
      kind: 'Page',
      name: 'Planner',
      panes: [
        { id: 'sources', label: 'Calendars and lists', body: sourceRows(store) },
        { id: 'tabs', label: 'Tabs', body: tabRows(store) },
        { id: 'coming', label: 'Coming up', body: comingRows(store) },
        { id: 'reminders', label: 'Reminders', body: renderPlanReminderSettings(store) },
      ],
    }),
  });
}
