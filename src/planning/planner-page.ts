import './planner-page.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, longDateLabel, todayKey } from '#foundation/dates.ts';
import { answer } from '#foundation/reads.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { afterChange, part } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { isDayPlanned } from '#plan/reminders/plan-reminders.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { registerPages } from '#shell/page-builders.ts';
import { currentPlannerTab, type PlannerTab, setPlannerTab } from '#shell/planner-tab.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderComingUp } from './coming-up.ts';
import { renderDayPlan } from './day/day-plan.ts';
import { finishButton } from './day/finish-button.ts';
import { markDayPlanned, unmarkDayPlanned } from './mark-planned.ts';
import { renderPhoneRibbon, renderPlanningRibbon } from './planning-ribbon.ts';

type Draw = (store: PlanStore, hooks: ShellHooks) => HTMLElement;

const tabs: readonly { id: PlannerTab; label: string }[] = [
  { id: 'today', label: 'Today' },
  { id: 'tomorrow', label: 'Tomorrow' },
];

function tabBar(shown: PlannerTab, rerender: () => void): HTMLElement {
  return buildElement(
    'div',
    { class: 'seg-toggle planner-tabs', role: 'tablist', 'aria-label': 'Plan for' },
    tabs.map(({ id, label }) =>
      buildElement(
        'button',
        {
          class: id === shown ? 'seg-b on' : 'seg-b',
          type: 'button',
          role: 'tab',
          'aria-selected': String(id === shown),
          onClick: () => {
            setPlannerTab(id);
            rerender();
          },
        },
        label,
      ),
    ),
  );
}

/** The day that a tab plans, for those that plan one. */
function dayOfTab(tab: PlannerTab): DayKey | undefined {
  if (tab === 'today') return todayKey();
  return tab === 'tomorrow' ? addDays(todayKey(), 1) : undefined;
}

/** Which day is being planned, and the way to finish it. */
function dayHead(store: PlanStore, day: DayKey, { rerender }: ShellHooks): HTMLElement {
  const finish = () => {
    markDayPlanned(store, day);
    rerender();
  };
  const unplan = () => {
    unmarkDayPlanned(store, day);
    rerender();
  };
  return makeDiv(
    'planner-day-head',
    makeSpan('planner-date', longDateLabel(day)),
    finishButton('mini-btn is-main planner-finish', isDayPlanned(store.data, day), finish, unplan),
  );
}

const title = () => buildElement('h1', { class: 'page-title' }, 'Planner');

function head(store: PlanStore, tab: PlannerTab, hooks: ShellHooks): HTMLElement {
  const day = dayOfTab(tab);
  return makeDiv(
    'planner-head',
    title(),
    tabBar(tab, hooks.rerender),
    day && part('day head', () => dayHead(store, day, hooks)),
  );
}

function body(store: PlanStore, tab: PlannerTab, hooks: ShellHooks): HTMLElement {
  const day = dayOfTab(tab) ?? todayKey();
  return renderDayPlan(store, day, hooks);
}

/** Where the person plans today, tomorrow, the week and the month. */
export const renderPlannerPage: Draw = (store, shell) => {
  const hooks = { ...shell, rerender: afterChange(shell.rerender) };
  const tab = answer(currentPlannerTab);
  const isPhone = isPhoneWidth();
  return makeDiv(
    `view planner-page is-${tab}`,
    part('ribbon', () => (isPhone ? renderPhoneRibbon(hooks) : renderPlanningRibbon(hooks))),
    isPhone ? title() : head(store, tab, hooks),
    part('coming up', () => renderComingUp(store, tab, hooks.rerender)),
    part('body', () => body(store, tab, hooks)),
  );
};

registerPages({ planner: (context) => renderPlannerPage(context.store, context) });
