import { sayAloud } from '#foundation/ui/screen-reader.ts';
import './schedule.css';
import { shownView } from '#calendar/grid/grid-events.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { dateRangeLabel, longDateLabel, monthName, todayKey } from '#foundation/dates.ts';
import { SignalMap } from '#foundation/signals.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import type { BlockContext, LateBlockKind } from '#pages/block-kinds.ts';
import {
  normalizeScheduleConfig,
  type ScheduleSettings,
  scheduleDays,
  stepScheduleAnchor,
} from '#plan/calendar/schedule.ts';
import { placeOfPage } from '#plan/lists/lists-on-pages.ts';
import { scopeFirstDay } from '#plan/pages/page-dates.ts';
import { taskFilterTest, withDone } from '#plan/rules/task-filter.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { DrawnSchedule } from './drawn-schedule.ts';
import { renderScheduleAgenda } from './schedule-agenda.ts';
import { renderScheduleHours } from './schedule-hours.ts';
import { renderScheduleMonth } from './schedule-month.ts';
import { scheduleSettingsRows } from './schedule-settings.ts';

// The day to which the person has moved each schedule, by the id of its block.
const scheduleAnchors = new SignalMap<string, DayKey>();

onLeavePage(() => scheduleAnchors.clear());

function daysLabel({ range }: ScheduleSettings, anchor: DayKey, days: readonly DayKey[]): string {
  if (range === 'day') return longDateLabel(anchor);
  if (range === 'month') return `${monthName(anchor)} ${anchor.slice(0, 4)}`;
  return dateRangeLabel(days[0] ?? anchor, days.at(-1) ?? anchor);
}

/** The name of the shown days, and the buttons for moving through time. */
function renderScheduleHead(
  { settings, anchor, days }: DrawnSchedule,
  goTo: (anchor: DayKey) => void,
): HTMLElement {
  const { range } = settings;
  const step = (steps: 1 | -1, mark: string, label: string) => {
    const button = makeButton(
      'icon-btn agenda-step',
      () => {
        const to = stepScheduleAnchor(settings, anchor, steps);
        goTo(to);
        sayAloud(() => daysLabel(settings, to, scheduleDays(settings, to)));
      },
      mark,
    );
    button.title = button.ariaLabel = label;
    return button;
  };
  const toToday = makeButton('mini-btn', () => goTo(todayKey()), 'Today');
  toToday.title = 'Back to today';
  return makeDiv(
    'agenda-head wrap-row',
    step(-1, '‹', `Previous ${range}`),
    step(1, '›', `Next ${range}`),
    makeDiv('agenda-days', daysLabel(settings, anchor, days)),
    !days.includes(todayKey()) && toToday,
  );
}

/** The calendar of a day, a week or a month: as a list, as a grid of hours, or as a month with cells. */
function renderScheduleBlock({ store, block, host, pageLens }: BlockContext): HTMLElement {
  const settings = normalizeScheduleConfig(block.config);
  const firstAnchor = block.config.range === 'view' ? scopeFirstDay() : todayKey();
  const anchor = scheduleAnchors.get(block.id) ?? firstAnchor;
  const schedule: DrawnSchedule = {
    store,
    blockId: block.id,
    settings,
    anchor,
    days: scheduleDays(settings, anchor),
    place: (host && placeOfPage(host.page.view, host.page.query)) ?? 'calendar',
    view: shownView(),
    passes: pageLens ? taskFilterTest(store.data, withDone(pageLens)) : () => true,
  };
  const goTo = (day: DayKey) => {
    // At its first day, the schedule follows the current date again.
    if (day === firstAnchor) scheduleAnchors.delete(block.id);
    else scheduleAnchors.set(block.id, day);
  };
  const shapes = { agenda: renderScheduleAgenda, grid: renderScheduleHours };
  const draw = settings.range === 'month' ? renderScheduleMonth : shapes[settings.shape];
  return makeDiv('agenda', renderScheduleHead(schedule, goTo), draw(schedule));
}

/** Shows days with their events, tasks and habits. */
export const scheduleBlock: LateBlockKind = { draw: renderScheduleBlock, settings: scheduleSettingsRows };
