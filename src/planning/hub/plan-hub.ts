import './plan-hub.css';
import { addDays, minutesNow, thisHour, todayKey } from '#foundation/dates.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitNudge } from '#plan/habits/habit-nudge.ts';
import { habitsInSpace } from '#plan/habits/habits-on-pages.ts';
import { cleanupCandidates } from '#plan/planning/clean-up.ts';
import { isDayPlanned, isEvening } from '#plan/planning/planned-periods.ts';
import { experimentalViewBlocked } from '#plan/settings/test-features.ts';
import { openDaySoFar } from '#planning/coach/day-so-far.ts';
import { hasScreen, type PageContext } from '#shell/page-builders.ts';

type TileId = 'today' | 'review' | 'tomorrow' | 'cleanup' | 'habits';

/** A planning job. */
interface Tile {
  /** Only jobs that can be marked as due now have an id. */
  readonly id?: TileId;
  readonly glyph: string;
  readonly title: string;
  /** The page that the tile opens, and its tab. Without a page, it opens the look back at the day. */
  readonly page?: string;
  readonly tab?: string;
}

const groups: readonly { readonly name: string; readonly tiles: readonly Tile[] }[] = [
  {
    name: 'Day',
    tiles: [
      { id: 'today', glyph: '☀', title: 'Plan today', page: 'planner', tab: 'today' },
      { id: 'review', glyph: '✓', title: 'Review my day' },
      { id: 'tomorrow', glyph: '☾', title: 'Plan tomorrow', page: 'planner', tab: 'tomorrow' },
    ],
  },
  {
    name: 'Week',
    tiles: [
      { glyph: '▦', title: 'Plan the week', page: 'planner', tab: 'week' },
      { glyph: '▥', title: 'Plan the month', page: 'planner', tab: 'month' },
      { id: 'cleanup', glyph: '⌫', title: 'Clean up tasks', page: 'reviewnow' },
      { glyph: '⇶', title: 'Priority Belt', page: 'belt' },
      { id: 'habits', glyph: '↻', title: 'Habit review', page: 'habitreview' },
      { glyph: '▣', title: 'Priority matrix', page: 'matrix' },
    ],
  },
  {
    name: 'Life',
    tiles: [
      { glyph: '◎', title: 'Pillars', page: 'pillars' },
      { glyph: '▤', title: 'Vision board', page: 'vision' },
      { glyph: '◐', title: 'Balance', page: 'balance' },
    ],
  },
];

/** The job that is due now, if there is one. */
function dueTile(plan: PlanDocument): TileId | undefined {
  const today = todayKey();
  if (isEvening(minutesNow(thisHour()))) return isDayPlanned(plan, addDays(today, 1)) ? undefined : 'review';
  if (!isDayPlanned(plan, today)) return 'today';
  if (cleanupCandidates(plan, today).length > 0) return 'cleanup';
  return habitsInSpace(plan).some((habit) => habitNudge(plan, habit, today)) ? 'habits' : undefined;
}

function isPlanned(plan: PlanDocument, id: TileId | undefined): boolean {
  const today = todayKey();
  return (
    (id === 'today' && isDayPlanned(plan, today)) ||
    (id === 'tomorrow' && isDayPlanned(plan, addDays(today, 1)))
  );
}

/** The page with all planning jobs, grouped by when they are done. */
export function renderPlanHub({ store, go }: PageContext): HTMLElement {
  const plan = store.data;
  const due = dueTile(plan);
  const isOffered = ({ page }: Tile) =>
    page === undefined || (hasScreen(page) && !experimentalViewBlocked(plan, page));
  const tile = ({ id, glyph, title, page, tab }: Tile) =>
    makeButton(
      id && id === due ? 'ph-tile is-hot' : 'ph-tile',
      () => (page ? go(page, tab) : openDaySoFar()),
      buildElement('span', { class: 'ph-g', 'aria-hidden': 'true' }, glyph),
      makeSpan('ph-t', title),
      isPlanned(plan, id) && makeSpan('ph-f', 'Planned ✓'),
    );
  const shown = groups
    .map(({ name, tiles }) => ({ name, tiles: tiles.filter(isOffered) }))
    .filter(({ tiles }) => tiles.length > 0);
  return makeDiv(
    'view ph-view',
    buildElement('h1', { class: 'page-title' }, 'Plan'),
    shown.map(({ name, tiles }) => [
      buildElement('h2', { class: 'ph-h' }, name),
      makeDiv('ph-grid', tiles.map(tile)),
    ]),
  );
}
