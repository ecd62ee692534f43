import './planning-ribbon.css';
import type { DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  longDateLabel,
  monthName,
  shortDateLabel,
  shortDayLabel,
  todayKey,
} from '#foundation/dates.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { currentPlannerTab, isPlannerTab, type PlannerTab, setPlannerTab } from '#shell/planner-tab.ts';
import { monthWindowStart, plannedWeekStart, weekPlanState } from './planner-state.ts';

/** Jan 30 – Feb 5 */
const daysFrom = (first: DayKey, count: number) =>
  `${shortDateLabel(first)} – ${shortDateLabel(addDays(first, count - 1))}`;

const plannedWeek = () => daysFrom(plannedWeekStart(weekPlanState()), 7);

/** The text for what is being planned, by tab. */
const planned: Readonly<Record<PlannerTab, () => string>> = {
  today: () => longDateLabel(todayKey()),
  tomorrow: () => longDateLabel(addDays(todayKey(), 1)),
  week: plannedWeek,
  month: () => (monthWindowStart.value ? daysFrom(monthWindowStart.value, 35) : 'the next 5 weeks'),
};

const ribbon = (...children: Child[]) =>
  makeDiv(
    'planning-ribbon',
    buildIcon(iconPaths.pencil, 14),
    makeSpan('planning-ribbon-word', 'Planning'),
    children,
  );

/** The line on a wide screen that says what is being planned. */
export function renderPlanningRibbon({ go }: Pick<ShellHooks, 'go'>): HTMLElement {
  return ribbon(
    makeSpan('planning-ribbon-what', `You’re planning ${planned[currentPlannerTab()]()}`),
    makeButton('planning-ribbon-leave', () => go('today'), 'Go to Today'),
  );
}

/** The line on a phone that says what is being planned, with a choice of other plans. */
export function renderPhoneRibbon(gear: HTMLElement): HTMLElement {
  const today = todayKey();
  const options: readonly [PlannerTab, string][] = [
    ['today', `Today · ${shortDayLabel(today)}`],
    ['tomorrow', `Tomorrow · ${shortDayLabel(addDays(today, 1))}`],
    ['week', `Week · ${plannedWeek()}`],
    ['month', `Month · ${monthName(today)}`],
  ];
  const select = buildElement(
    'select',
    {
      class: 'cmp-input',
      'aria-label': 'Plan for',
      onChange: () => {
        if (isPlannerTab(select.value)) setPlannerTab(select.value);
      },
    },
    options.map(([value, label]) => buildElement('option', { value }, label)),
  );
  select.value = currentPlannerTab();
  return ribbon(select, gear);
}
