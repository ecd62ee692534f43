import './clean-up-page.css';
import { Signal } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { progressBar } from '#foundation/ui/progress-bar.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { cleanupCandidates, somedayLists, somedayTasks } from '#plan/planning/clean-up.ts';
import { quietButton } from '#planning/decisions/decision-chips.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PageContext } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderOldOnesCard, renderTaskCard, walkCard } from './cards.ts';
import {
  type CleanupFilter,
  type CleanupWalk,
  cleanupFilter,
  currentWalk,
  dropWalk,
  filteredCandidates,
  oldOnes,
} from './clean-up-progress.ts';
import { renderCleanupLists } from './cleanup-lists.ts';
import { renderSomedayReview } from './someday-review.ts';

type Hooks = Pick<ShellHooks, 'go'>;

const isSomedayShown = new Signal(false);

const choices: readonly { id: CleanupFilter | 'someday'; label: string }[] = [
  { id: 'all', label: 'All' },
  { id: 'overdue', label: 'Overdue' },
  { id: 'undated', label: 'No date' },
  { id: 'stale', label: 'Been here a while' },
  { id: 'someday', label: 'Someday' },
];

function renderHead(): HTMLElement {
  const shown = isSomedayShown.value ? 'someday' : cleanupFilter.value;
  const pick = (id: CleanupFilter | 'someday') => {
    isSomedayShown.value = id === 'someday';
    if (id !== 'someday') cleanupFilter.value = id;
    dropWalk();
  };
  return makeDiv(
    'clean-up-head wrap-row',
    buildElement('h1', { class: 'page-title' }, 'Clean up tasks'),
    buildElement('label', null, 'Show', selectControl('Show', shown, choices, pick)),
  );
}

function renderProgress({ at, cards }: CleanupWalk): HTMLElement {
  return makeDiv(
    'clean-up-progress',
    makeSpan('', `${at + 1} of ${cards.length}`),
    progressBar(at / cards.length),
  );
}

/** The current card, or a message after the last one. */
function renderWalk(store: PlanStore, { go }: Hooks): Child {
  const candidates = filteredCandidates(cleanupCandidates(store.data));
  const walk = currentWalk(candidates);
  const shown = walk.cards[walk.at];
  if (shown === oldOnes) {
    const open = new Set(candidates.map(({ task }) => task.id));
    const ids = walk.old.filter((id) => open.has(id));
    return [renderProgress(walk), renderOldOnesCard(store, ids, walk)];
  }
  const candidate = candidates.find(({ task }) => task.id === shown);
  if (candidate) return [renderProgress(walk), renderTaskCard(store, candidate, walk)];
  const startOver = () => dropWalk();
  return walkCard(
    'end',
    buildElement('h2', null, 'Nothing to clean up'),
    makeDiv(
      'decisions',
      candidates.length > 0 && makeButton('mini-btn', startOver, 'Start over'),
      makeButton('mini-btn is-main', () => go('today'), 'Back to Today'),
    ),
  );
}

function renderFoot(store: PlanStore): HTMLElement {
  const { data } = store;
  const openSomeday = () => {
    isSomedayShown.value = true;
  };
  return makeDiv(
    'clean-up-foot',
    (somedayTasks(data).length > 0 || somedayLists(data).length > 0) && quietButton('Someday', openSomeday),
    renderCleanupLists(store),
  );
}

/** The page that asks about the tasks that need a decision, one card at a time. */
export function renderCleanUpPage({ store, go }: PageContext): HTMLElement {
  return makeDiv(
    'view clean-up',
    part('head', () => renderHead()),
    part('body', () =>
      isSomedayShown.value ? renderSomedayReview(store) : makeDiv('clean-up-walk', renderWalk(store, { go })),
    ),
    part('foot', () => (isSomedayShown.value ? undefined : renderFoot(store))),
  );
}
