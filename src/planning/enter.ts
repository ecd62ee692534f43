import { soonAfterStart } from '#foundation/ahead-of-use.ts';
import { computed, Signal } from '#foundation/signals.ts';
import { drawnLate, emptyPlace } from '#foundation/ui/late.ts';
import { type BlockContext, registerBlockKinds } from '#pages/block-kinds.ts';
import type { FramePieces } from '#shell/frame-pieces.ts';
import { whenShellStarts } from '#shell/layers.ts';
import { registerPages } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { isCoachPopupOpen, openCoachPopup } from './coach-state.ts';

// Registers the pages and windows for planning, focus and reviews. Their code loads later, before it is used.

registerPages({
  planner: drawnLate(async () => (await import('./planner-page.ts')).renderPlannerPage),
  reviewnow: drawnLate(async () => (await import('./clean-up/clean-up-page.ts')).renderCleanUpPage),
  habitreview: drawnLate(async () => (await import('./habit-review/habit-review.ts')).renderHabitReview),
  planhome: drawnLate(async () => (await import('./hub/plan-hub.ts')).renderPlanHub),
  orvhome: drawnLate(async () => (await import('./hub/orvane-home.ts')).renderOrvaneHome),
  belt: drawnLate(async () => (await import('./belt/belt-page.ts')).renderPriorityBelt),
  matrix: drawnLate(async () => (await import('./matrix/matrix-page.ts')).renderPriorityMatrix),
  recaps: drawnLate(async () => (await import('./recaps/recaps-page.ts')).renderRecaps),
});

// The first page is drawn without the coach. Its block and its tab on a phone are filled in when its code has loaded.
const coach = new Signal<
  | {
      renderBlock: (context: BlockContext) => HTMLElement;
      hasSuggestions: (store: PlanStore) => boolean;
    }
  | undefined
>(undefined);
registerBlockKinds({
  coach: {
    draw: (context) => coach.value?.renderBlock(context) ?? emptyPlace('14rem'),
  },
});
/** The panel of the Assistant on a phone. */
export const coachPanel: FramePieces['coachPanel'] = {
  isOpen: isCoachPopupOpen,
  open: openCoachPopup,
  hasSuggestions: (store) => computed(() => coach.value?.hasSuggestions(store) ?? false),
};
whenShellStarts((shell) => {
  soonAfterStart(async () => {
    const [coachBlock, currentCards, openFocus, focusTicker] = await Promise.all([
      import('./coach/coach-block.ts'),
      import('./coach/current-cards.ts'),
      import('./focus/open-focus.ts'),
      import('./focus/focus-ticker.ts'),
      import('./coach/coach-host.ts'),
      import('./focus/focus-overlay.ts'),
    ]);
    coach.value = {
      renderBlock: coachBlock.renderCoachBlock,
      hasSuggestions: (store) => currentCards.currentCoachCards(store).length > 0,
    };
    openFocus.followFocusLinks(shell);
    focusTicker.followStoredSession(shell.store);
  });
});
