import './decision-chips.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameShort, isToday, shortDayLabel, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { computed } from '#foundation/signals.ts';
import { type Child, makeButton, makeDiv, makeSign } from '#foundation/ui/element.ts';
import { openPicker } from '#foundation/ui/fields.ts';
import { foldByEscape } from '#foundation/ui/floating.ts';
import { writingPlace } from '#foundation/ui/redraw.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeTask } from '#tasks/change-task.ts';
import type { DateChoice } from '#tasks/pickers/date-choices.ts';
import { settledField } from '#tasks/settled-field.ts';
import { type AfterDecision, decideWithUndo, doWithUndo, type QuickDecision } from './decide.ts';
import { laterDecision } from './decision-state.ts';
import { otherDaysThan } from './other-days.ts';

/** Which buttons are offered for a task, and what follows a decision. */
export interface DecisionOptions {
  /** Offers the short menu of a suggestion. */
  suggest?: boolean;
  /** Offers other days for a task that is already planned. */
  onToday?: boolean;
  /** Makes the buttons large, for a screen that asks only this question. */
  big?: boolean;
  /** The task has no date that could be removed. */
  undated?: boolean;
  /** The task was postponed for months, so the question is whether to keep it. */
  stale?: boolean;
  /** The day that is being planned. Today by default. */
  day?: DayKey | undefined;
  /** Shown beside "Delete". */
  extra?: Child;
  after?: AfterDecision;
}

/** The name of a task's list, or otherwise of its pillar. Empty if it has neither. */
export function taskPlaceLabel({ data }: PlanStore, { listId, pillarId }: Task): string {
  return (recordById(data.lists, listId) ?? recordById(data.pillars, pillarId))?.name ?? '';
}

/**
 * Replaces a pressed button by a field for a day from today on. When the field is left without a day, the button comes
 * back.
 */
export function openDateField(element: HTMLElement, onPick: (day: DayKey) => void): void {
  const today = todayKey();
  const field = settledField('date', null, 'Pick a date', (day) => {
    if (!day || day < today) return;
    onPick(day);
  });
  field.min = today;
  // Changes from elsewhere must not redraw the field away while the person is choosing a day.
  field.toggleAttribute(writingPlace, true);
  field.addEventListener(
    'blur',
    () => {
      if (field.isConnected) field.replaceWith(element);
    },
    { once: true },
  );
  takeEscape(field, () => {
    field.value = '';
    field.blur();
    element.focus();
    return true;
  });
  element.replaceWith(field);
  field.focus();
  openPicker(field);
}

/** A small button without a frame. It is for rare decisions, and for moving on without a decision. */
export function quietButton(label: string, press: () => void): HTMLButtonElement {
  return makeButton('text-btn', press, label);
}

/** The buttons that decide about a task. */
export function renderDecisionChips(
  store: PlanStore,
  { id }: Pick<Task, 'id'>,
  options: DecisionOptions = {},
): HTMLElement {
  const { suggest, onToday, big, undated, stale, day = todayKey(), extra, after } = options;
  const decide = (decision: QuickDecision, date?: DayKey) =>
    decideWithUndo(store, id, decision, { date, after });
  const chip = (label: string, decision: QuickDecision, date?: DayKey) =>
    makeButton('mini-btn', () => decide(decision, date), label);

  const pickDate = () => {
    const button = makeButton(
      'mini-btn',
      () => openDateField(button, (date) => decide('date', date)),
      'Pick a date',
    );
    return button;
  };
  const dateChips = (...without: readonly DateChoice[]) =>
    otherDaysThan(day)
      .filter((other) => !without.includes(other.id))
      .map((other) => {
        if (other.id === 'date') return pickDate();
        const button = chip(other.label, other.decision, other.date);
        if (other.id === 'nextWeek' && other.tip) button.title = shortDayLabel(other.tip);
        return button;
      });

  const group = (className: string, ...children: Child[]) => {
    const element = makeDiv(className, children);
    element.role = 'group';
    element.ariaLabel = 'What to do with it';
    return element;
  };
  const remove = quietButton('Delete', () => decide('delete'));

  if (suggest) {
    return group(
      'decisions',
      chip('Tomorrow', 'tomorrow'),
      chip('Next week', 'nextWeek'),
      chip('Next month', 'nextMonth'),
      pickDate(),
      !undated && chip('No date', 'noDate'),
      remove,
    );
  }
  if (onToday) return group('decisions', dateChips(), remove);

  const keep = () =>
    doWithUndo(
      store,
      () => {
        changeTask(store, id, 'Kept it', { keptOn: todayKey() });
        return 'Kept. Not asking again for 90 days';
      },
      after,
    );
  const isLaterOpen = computed(() => laterDecision.value === id);
  const later = makeButton(
    isLaterOpen ? 'mini-btn on' : 'mini-btn',
    () => {
      laterDecision.value = isLaterOpen ? undefined : id;
    },
    'Later',
    makeSign('', ' ▾'),
  );
  later.ariaExpanded = String(isLaterOpen);
  const answers = stale
    ? [makeButton('mini-btn', keep, 'Yes, keep it'), chip('Someday', 'quiet')]
    : [
        isToday(day) ? chip('Today', 'today') : chip(dayNameShort(day), 'date', day),
        chip('Tomorrow', 'tomorrow'),
      ];
  const links = makeDiv('decision-links', remove, extra);
  const answersGroup = group(
    big ? 'decision-answers is-big' : 'decision-answers',
    makeDiv('decisions', answers, later, chip('Mark done', 'done'), !big && links),
    // Above the menu of "Later", so that on the next card no link is at the place of the day that was just chosen.
    big && links,
    isLaterOpen && makeDiv('decisions', undated ? dateChips('tomorrow', 'noDate') : dateChips('tomorrow')),
  );
  foldByEscape(answersGroup, later);
  return answersGroup;
}
