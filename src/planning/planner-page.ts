import './planner-page.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { isToday, longDateLabel, todayKey } from '#foundation/dates.ts';
import { computed } from '#foundation/signals.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { isDayPlanned, monthToPlan } from '#plan/planning/planned-periods.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PageContext } from '#shell/page-builders.ts';
import {
  currentPlannerTab,
  type PlannerTab,
  plannerDay,
  plannerTabEntries,
  setPlannerTab,
} from '#shell/planner-tab.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openDaySoFar } from './coach/day-so-far.ts';
import { renderComingUp } from './coming-up.ts';
import { renderDayPlan } from './day/day-plan.ts';
import { finishButton } from './day/finish-button.ts';
import { markDayPlanned, markMonthPlanned, unmarkDayPlanned } from './mark-planned.ts';
import { renderMonthPlanner } from './month/month-planner.ts';
import { renderPhonePlanner } from './phone/phone-planner.ts';
import { openPlannedSheet } from './planned-card.ts';
import { leaveFinishedPlan } from './planner-state.ts';
import { renderPhoneRibbon, renderPlanningRibbon } from './planning-ribbon.ts';
import { renderPlannerGear } from './settings/planner-gear.ts';
import { renderWeekPlanner } from './week/week-planner.ts';

type Draw = (store: PlanStore, hooks: ShellHooks) => HTMLElement;

const drawDay: Draw = (store, hooks) => renderDayPlan(store, plannerDay() ?? todayKey(), hooks);

/** The tabs of the page, and what each one draws on a wide screen. */
const planners: Readonly<Record<PlannerTab, { readonly label: string; readonly draw: Draw }>> = {
  today: { label: 'Today', draw: drawDay },
  tomorrow: { label: 'Tomorrow', draw: drawDay },
  week: { label: 'Week', draw: renderWeekPlanner },
  month: {
    label: 'Month',
    draw(store, hooks) {
      queueMicrotask(() => {
        leaveFinishedPlan();
        // Whoever has opened this tab isn't reminded to plan the month any more.
        const today = todayKey();
        markMonthPlanned(store, today);
        markMonthPlanned(store, monthToPlan(today));
      });
      return renderMonthPlanner(store, hooks);
    },
  },
};

const title = () => buildElement('h1', { class: 'page-title' }, 'Planner');

function tabBar(shown: PlannerTab): HTMLElement {
  const tabs = plannerTabEntries.map(({ tab }) => ({ id: tab, label: planners[tab].label }));
  const bar = buildSegments('Plan for', tabs, shown, setPlannerTab, 'tablist');
  bar.classList.add('planner-tabs');
  return bar;
}

/** The heading of a planned day, with the button that finishes it. */
function dayHead(store: PlanStore, day: DayKey, { go }: ShellHooks): HTMLElement {
  const finish = () => {
    markDayPlanned(store, day);
    openPlannedSheet(() => go('today'));
  };
  const unplan = () => unmarkDayPlanned(store, day);
  return makeDiv(
    'planner-day-head',
    makeSpan('planner-date', longDateLabel(day)),
    isToday(day) && makeButton('mini-btn', () => openDaySoFar(), 'Review my day'),
    finishButton('planner-finish mini-btn is-main', isDayPlanned(store.data, day), finish, unplan),
  );
}

/** The planner page, for today, tomorrow, the week and the month. */
export function renderPlannerPage({ store, ...hooks }: ShellHooks & Pick<PageContext, 'store'>): HTMLElement {
  const tab = computed(currentPlannerTab);
  const day = plannerDay(tab);
  const isPhone = isPhoneWidth();
  const gear = () => renderPlannerGear(store);
  return makeDiv(
    `view planner-page plans-${tab}`,
    part('ribbon', () => (isPhone ? renderPhoneRibbon(gear()) : renderPlanningRibbon(hooks))),
    isPhone
      ? title()
      : makeDiv(
          'planner-head wrap-row',
          title(),
          tabBar(tab),
          day && part('day head', () => dayHead(store, day, hooks)),
          gear(),
        ),
    part('coming up', () => renderComingUp(store, tab)),
    part('planner', () =>
      isPhone && tab !== 'month' ? renderPhonePlanner(store, tab, hooks) : planners[tab].draw(store, hooks),
    ),
  );
}
