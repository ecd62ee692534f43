import './planning-steps.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameShort, dayNumber } from '#foundation/dates.ts';
import { computed } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import type { PlanViewConfig } from '#plan/document/settings-types.ts';
import { nearDayWord } from '#plan/planning/day-words.ts';
import { renderDayHours } from '#planning/day/day-hours.ts';
import { keepScrolled } from '#planning/keep-scrolled.ts';
import { renderPlannedCard } from '#planning/planned-card.ts';
import { stopPlannedCountdown } from '#planning/planned-countdown.ts';
import { changePlanningSteps, type PlanningStep, planningSteps } from '#planning/planner-state.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderScheduleStep } from './schedule-step.ts';
import { renderTasksStep } from './tasks-step.ts';

/** Options for planning a day in steps on a phone. */
export interface PlanningStepsOptions {
  day: DayKey;
  /** How the planner chooses its suggestions. */
  config: PlanViewConfig;
  /** Called after the last step. */
  finish: () => void;
  /** The days to choose from, if several days are planned one by one. */
  days?: readonly DayKey[];
  pickDay?: (day: DayKey) => void;
}

const steps: readonly { id: PlanningStep; label: string }[] = [
  { id: 'calendar', label: 'Calendar' },
  { id: 'tasks', label: 'Tasks' },
  { id: 'schedule', label: 'Schedule' },
];

/** Scrolls to the top, for the beginning of a step. */
function readFromTop(): void {
  requestAnimationFrame(() => scrollTo({ top: 0 }));
}

function goToStep(step: PlanningStep): void {
  changePlanningSteps({ step, whenFor: undefined, pick: undefined });
  const at = steps.findIndex(({ id }) => id === step);
  // The focus stays on the button for the next step, so screen readers are told which step this is.
  sayAloud(() => (at < 0 ? 'Planned' : `${steps[at]?.label}, step ${at + 1} of ${steps.length}`));
  readFromTop();
}

function renderTrack(current: PlanningStep): HTMLElement {
  const at = steps.findIndex(({ id }) => id === current);
  return buildElement(
    'ol',
    { class: 'steps-track' },
    steps.map(({ id, label }, index) =>
      buildElement(
        'li',
        null,
        buildElement(
          'button',
          {
            class: index < at ? 'steps-track-step is-past' : 'steps-track-step',
            type: 'button',
            'aria-current': id === current && 'step',
            onClick: () => goToStep(id),
          },
          makeSpan('steps-track-mark', index < at ? '✓' : index + 1),
          label,
        ),
      ),
    ),
  );
}

function renderDayPick({ day, days = [], pickDay }: PlanningStepsOptions): HTMLElement | undefined {
  if (!pickDay || days.length < 2) return undefined;
  const row = buildElement(
    'div',
    { class: 'steps-days', role: 'group', 'aria-label': 'Which day' },
    days.map((each) =>
      buildElement(
        'button',
        {
          class: each === day ? 'mini-btn on' : 'mini-btn',
          type: 'button',
          'aria-pressed': String(each === day),
          onClick: () => {
            if (each !== day) pickDay(each);
          },
        },
        nearDayWord(each) ?? `${dayNameShort(each)} ${dayNumber(each)}`,
      ),
    ),
  );
  keepScrolled('days', row);
  return row;
}

function renderCalendarStep(store: PlanStore, day: DayKey): HTMLElement {
  return makeDiv(
    'steps-body is-hours',
    buildElement('h2', null, 'Is your calendar right?'),
    renderDayHours(store, day, { row: 48, endHour: 24 }),
  );
}

function renderWays(step: PlanningStep, finish: () => void): HTMLElement {
  const at = steps.findIndex(({ id }) => id === step);
  const [before, after] = [steps[at - 1], steps[at + 1]];
  const end = () => {
    stopPlannedCountdown();
    finish();
    goToStep('done');
  };
  return makeDiv(
    'steps-ways',
    buildElement(
      'button',
      {
        class: 'mini-btn',
        type: 'button',
        disabled: !before,
        onClick: () => before && goToStep(before.id),
      },
      '‹ Back',
    ),
    makeButton('mini-btn is-main', () => (after ? goToStep(after.id) : end()), after ? 'Next ›' : 'Finish ›'),
  );
}

/** Plans a day on a phone in three steps: check the calendar, choose tasks, and give them times. */
export function renderPlanningSteps(
  store: PlanStore,
  hooks: ShellHooks,
  options: PlanningStepsOptions,
): HTMLElement {
  const { go } = hooks;
  const { day, config, finish } = options;
  const step = computed(() => planningSteps.value.step);
  if (step === 'done') {
    return makeDiv(
      'steps',
      renderPlannedCard(() => go('today')),
    );
  }
  return makeDiv(
    'steps',
    renderTrack(step),
    renderDayPick(options),
    step === 'tasks'
      ? renderTasksStep(store, hooks, options)
      : part(`${step} ${day}`, () =>
          step === 'calendar'
            ? renderCalendarStep(store, day)
            : renderScheduleStep(store, hooks, day, config),
        ),
    renderWays(step, finish),
  );
}
