import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { CoachPick } from '#plan/planning/coach-cards.ts';
import { closeCoachPopup } from '#planning/coach-state.ts';
import { openFocusMode } from '#planning/focus/open-focus.ts';
import type { PlanningContext } from '#planning/planning-context.ts';

interface MenuEntry {
  readonly glyph: string;
  readonly label: string;
  /** The page that the shortcut opens, and its tab. Without a page, the shortcut opens focus mode. */
  readonly page?: string;
  readonly tab?: string;
}

const entries: Readonly<Record<CoachPick, MenuEntry>> = {
  focus: { glyph: '◎', label: 'Focus mode' },
  planToday: { glyph: '☀', label: 'Plan today', page: 'planner', tab: 'today' },
  planTomorrow: { glyph: '☾', label: 'Plan tomorrow', page: 'planner', tab: 'tomorrow' },
  cleanup: { glyph: '⌫', label: 'Clean up tasks', page: 'reviewnow' },
  habits: { glyph: '↻', label: 'Habit review', page: 'habitreview' },
  week: { glyph: '▦', label: 'Plan the week', page: 'planner', tab: 'week' },
  month: { glyph: '▥', label: 'Plan the month', page: 'planner', tab: 'month' },
};

/** The shortcuts to planning. */
export function renderCoachMenu(
  context: PlanningContext,
  picks: readonly CoachPick[],
): HTMLElement | undefined {
  if (picks.length === 0) return undefined;
  const buttons = picks.map((pick) => {
    const { glyph, label, page, tab } = entries[pick];
    const press = () => {
      closeCoachPopup();
      if (page) context.go(page, tab);
      else openFocusMode(context);
    };
    const button = makeButton('cm-pick', press, makeSpan('cm-glyph', glyph), makeSpan('', label));
    button.ariaLabel = label;
    return button;
  });
  return makeDiv('cm', buttons);
}
