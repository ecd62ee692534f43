import './coach-body.css';
import { computed, Signal } from '#foundation/signals.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { type CoachCard, coachMenuPicks } from '#plan/planning/coach-cards.ts';
import { renderFocusRow } from '#planning/focus/focus-row.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { renderCoachMenu } from './coach-menu.ts';
import { renderCoachTip } from './coach-tip.ts';
import { coachContextNow, currentCoachCards } from './current-cards.ts';

/** The index of the suggestion that the person has turned to, and the id of the first suggestion at that time. */
const shownCard = new Signal({ index: 0, first: '' });

/** The index of the suggestion to show. It starts again at the first one when that has changed. */
function shownIndex(cards: readonly CoachCard[]): number {
  const { index, first } = shownCard.value;
  return first === cards[0]?.id && index < cards.length ? index : 0;
}

function pager(index: number, cards: readonly CoachCard[]): HTMLElement {
  const count = cards.length;
  const turn = (label: string, face: string, step: number) => {
    const show = () => {
      const next = (index + step + count) % count;
      shownCard.value = { index: next, first: cards[0]?.id ?? '' };
      const { title = '', body = '' } = cards[next] ?? {};
      sayAloud(() => `${title}. ${body}`);
    };
    const button = makeButton('icon-btn', show, face);
    button.title = label;
    button.ariaLabel = label;
    return button;
  };
  return makeDiv(
    'cb-pager',
    makeSpan('', `${index + 1} of ${count}`),
    turn('Previous suggestion', '‹', -1),
    turn('Next suggestion', '›', 1),
  );
}

/** The coach's content: what to focus on, one suggestion at a time, and shortcuts to planning. */
export function renderCoachBody(context: PlanningContext): HTMLElement {
  const { store } = context;
  // `computed` avoids a redraw when a change of the plan doesn't change the suggestions.
  const cards = computed(() => currentCoachCards(store));
  const index = shownIndex(cards);
  const card = cards[index];
  const tip = card && renderCoachTip(context, card);
  const focusRow = renderFocusRow(context);
  const focusShown = focusRow !== undefined;
  const picks = computed(() => coachMenuPicks(store.data, coachContextNow(store), { card, focusShown }));
  return makeDiv(
    'cb',
    focusRow,
    tip,
    cards.length > 1 && pager(index, cards),
    renderCoachMenu(context, picks),
  );
}
