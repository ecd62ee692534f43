import { aheadOfUse, soonAfterStart } from '#foundation/ahead-of-use.ts';
import { answer, Remembered } from '#foundation/reads.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { type BlockContext, registerBlockKinds } from '#pages/block-kinds.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { whenShellStarts } from '#shell/layers.ts';
import { registerPages } from '#shell/page-builders.ts';
import { placeFor } from '#shell/place-for.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { isCoachPopupOpen, openCoachPopup } from './coach-state.ts';

// Planning, focus and review as the rest of the application knows them. Their screens load ahead of their use.

const planner = aheadOfUse(() => import('./planner-page.ts'));
registerPages({ planner: () => placeFor(planner) });

const cleanUp = aheadOfUse(() => import('./clean-up/clean-up-page.ts'));
registerPages({ reviewnow: () => placeFor(cleanUp) });

const habitReview = aheadOfUse(() => import('./habit-review/habit-review.ts'));
const planHub = aheadOfUse(() => import('./hub/plan-hub.ts'));
const home = aheadOfUse(() => import('./hub/orvane-home.ts'));
registerPages({
  habitreview: () => placeFor(habitReview),
  planhome: () => placeFor(planHub),
  orvhome: () => placeFor(home),
});

// The first page goes without the coach: its block and its tab on a phone fill up once it is there.
const coach = new Remembered<
  | {
      renderBlock: (context: BlockContext) => HTMLElement;
      hasSuggestions: (store: PlanStore) => boolean;
    }
  | undefined
>(undefined);
registerBlockKinds({
  coach: {
    // What stands below it is not to move when it comes.
    draw: (context) =>
      coach.value?.renderBlock(context) ?? buildElement('div', { style: { minHeight: '14rem' } }),
  },
});
registerFramePieces({
  coachPanel: {
    isOpen: isCoachPopupOpen,
    open: openCoachPopup,
    hasSuggestions: (store) => answer(() => coach.value?.hasSuggestions(store) ?? false),
  },
});
whenShellStarts((shell) => {
  soonAfterStart(async () => {
    const [{ renderCoachBlock }, { currentCoachCards }, { followFocusLinks }] = await Promise.all([
      import('./coach/coach-block.ts'),
      import('./coach/current-cards.ts'),
      import('./focus/open-focus.ts'),
      import('./coach/coach-host.ts'),
      import('./focus/focus-overlay.ts'),
    ]);
    coach.value = {
      renderBlock: renderCoachBlock,
      hasSuggestions: (store) => currentCoachCards(store).length > 0,
    };
    followFocusLinks(shell);
  });
});

const belt = aheadOfUse(() => import('./belt/belt-page.ts'));
const matrix = aheadOfUse(() => import('./matrix/matrix-page.ts'));
registerPages({
  belt: () => placeFor(belt),
  matrix: () => placeFor(matrix),
});

const recaps = aheadOfUse(() => import('./recaps/recaps-page.ts'));
registerPages({ recaps: () => placeFor(recaps) });
