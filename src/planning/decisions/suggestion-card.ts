import './suggestion-card.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { computed } from '#foundation/signals.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { makeButton, makeDiv, makeGroup, makeSign, makeSpan } from '#foundation/ui/element.ts';
import { foldByEscape } from '#foundation/ui/floating.ts';
import { memo } from '#foundation/ui/parts.ts';
import { wholeCardOpener } from '#foundation/ui/whole-card.ts';
import type { Task } from '#plan/document/task-types.ts';
import { shortDayWord } from '#plan/planning/day-words.ts';
import { pickerDayText } from '#plan/tasks/repeat-choices.ts';
import { repeatPinsDays } from '#plan/tasks/repeat-rules.ts';
import { describeRepeatRule } from '#plan/tasks/repeat-words.ts';
import { usualDay } from '#plan/tasks/task-series.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { decideWithUndo } from './decide.ts';
import { renderDecisionChips, taskPlaceLabel } from './decision-chips.ts';
import { laterDecision, laterSuggestion } from './decision-state.ts';
import { doneTick } from './done-tick.ts';

/** How a planner offers its suggestions. */
export interface SuggestionCardOptions {
  /** The day that is being planned. */
  day: DayKey;
  /** The main button, if it does something other than moving the task to the day. */
  move?: { label: string; run: (taskId: string, button: HTMLElement) => void } | undefined;
}

/** For a repeating task from an earlier day: describes its repeat rule, and offers to skip this occurrence. */
function repeatNote(store: PlanStore, task: Task): HTMLElement | undefined {
  const { id, repeat, scheduledFor, status } = task;
  if (!repeat || status !== 'open' || !scheduledFor || scheduledFor >= todayKey()) return undefined;
  const stays = repeatPinsDays(repeat) ? ' Moving it keeps the original repeat schedule.' : '';
  const next = store.skipTarget(id);
  return makeDiv(
    'suggestion-repeat wrap-row',
    makeSpan('', `${describeRepeatRule(repeat, usualDay(task))}.${stays}`),
    next && makeButton('mini-btn', () => store.skipOccurrence(id), `Skip to ${pickerDayText(next)}`),
  );
}

function drawSuggestionCard(
  store: PlanStore,
  task: Task,
  why: string,
  options: SuggestionCardOptions,
): HTMLElement {
  const { id, title, scheduledFor } = task;
  const { day, move } = options;
  const open = () => openScreen('openTaskWindow', store, id);

  const moveHere = () =>
    day === todayKey()
      ? decideWithUndo(store, id, 'today')
      : decideWithUndo(store, id, 'date', { date: day });
  const moveButton = makeButton(
    'mini-btn',
    () => (move ? move.run(id, moveButton) : moveHere()),
    move?.label ?? `Move to ${shortDayWord(day)}`,
  );

  const isLaterOpen = computed(() => laterSuggestion.value === id);
  const later = makeButton(
    isLaterOpen ? 'mini-btn suggestion-later on' : 'mini-btn suggestion-later',
    () => {
      laterSuggestion.value = isLaterOpen ? undefined : id;
      laterDecision.value = undefined;
    },
    'Later',
    makeSign('', ' ▾'),
  );
  later.title = 'Tomorrow, next week, next month, a date, or no date';
  later.ariaExpanded = String(isLaterOpen);

  const isLate = !task.reviewOff && !!scheduledFor && scheduledFor < todayKey();
  const place = taskPlaceLabel(store, task);
  const card = makeGroup(
    'suggestion',
    title,
    doneTick(store, task),
    makeDiv(
      'suggestion-body',
      makeDiv(
        'suggestion-facts',
        makeSpan(isLate ? 'suggestion-why is-late' : 'suggestion-why', why),
        place && makeSpan('suggestion-place', place),
      ),
      makeButton('suggestion-title', open, title),
    ),
    makeDiv('suggestion-moves', moveButton, later),
    repeatNote(store, task),
    isLaterOpen &&
      renderDecisionChips(store, task, {
        suggest: true,
        undated: !scheduledFor,
        day,
        after: () => {
          laterSuggestion.value = undefined;
        },
      }),
  );
  wholeCardOpener(card, open);
  foldByEscape(card, later);
  makeDraggable(card, id);
  // With this, the focus goes to the next suggestion after a press by keyboard, instead of following the task to its
  // new place.
  card.dataset.record = `suggestion:${id}`;
  return card;
}

/** A task that could be planned for the day, with the reason. */
export const renderSuggestionCard = memo((_store, task) => task.id, drawSuggestionCard);
