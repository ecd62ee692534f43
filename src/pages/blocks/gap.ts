import './gap.css';
import { todayKey } from '#foundation/dates.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { type BlockPlace, registerBlockKinds } from '#pages/block-kinds.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import { capacityBlocksEnabled } from '#plan/pages/block-catalog.ts';
import {
  type FindingMove,
  type GapFinding,
  type GapPick,
  gapFindings,
  gapPicks,
  roomToday,
} from '#plan/planning/gap-findings.ts';
import { routeText } from '#shell/hooks.ts';
import { openScreen } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';

const stances: Readonly<Partial<Record<FindingMove['id'], Partial<Pillar>>>> = {
  'unpark-improve': { stance: 'improving', deferredUntil: null },
  'unpark-maintain': { stance: 'maintaining', deferredUntil: null },
  park: { stance: 'deferred' },
};

function putOnToday(store: PlanStore, taskId: string): void {
  store.batch('Put a task on today', () => {
    store.scheduleTask(taskId, todayKey());
    store.updateTask(taskId, { shortlisted: true });
  });
}

/** Applies the action that a person chose for a finding, or opens the screen for it. */
function applyMove({ store, host }: BlockPlace, { pillarId }: GapFinding, move: FindingMove): void {
  const { id, targetId } = move;
  const stance = stances[id];
  if (stance) {
    store.updatePillar(pillarId, stance);
  } else if (id === 'schedule' && targetId) {
    putOnToday(store, targetId);
  } else if (id === 'drop-goal' && targetId) {
    store.deleteGoal(targetId);
    undoToast(store, 'Deleted the goal');
  } else if (id === 'add-task' || id === 'add-task-goal') {
    openScreen('openNew', store, {
      kind: 'task',
      pillarId,
      ...(targetId && { goalId: targetId }),
      toast: shellToast(store),
    });
  } else {
    host?.go(routeText('pillar', pillarId));
  }
}

function dot({ data }: PlanStore, pillar: Pillar | undefined): HTMLElement {
  return buildElement('span', { class: 'pillar-dot', style: { '--dot': pillarColor(data, pillar) } });
}

function findingCard(place: BlockPlace, found: GapFinding): HTMLElement {
  const { store } = place;
  const moves = found.moves.map((move) => {
    const button = makeButton('mini-btn', () => applyMove(place, found, move), move.label);
    button.title = move.hint;
    return button;
  });
  return buildElement(
    'section',
    { class: 'gap-finding', dataset: { kind: found.kind } },
    makeDiv('gap-says', dot(store, pillarById(store.data, found.pillarId)), found.finding),
    makeDiv('dash-quiet', found.because),
    makeDiv('gap-moves', moves),
  );
}

function pickRow(store: PlanStore, { task, pillar, reason }: GapPick): HTMLElement {
  return makeDiv(
    'gap-pick',
    dot(store, pillar),
    makeDiv('gap-task', task.title, makeSpan('dash-quiet', reason)),
    makeButton('mini-btn', () => putOnToday(store, task.id), 'Do it today'),
  );
}

/**
 * Shows where this week differs from what the person wants for their pillars, and offers actions. Undefined if it
 * doesn't differ anywhere.
 */
export function renderGapBox(
  place: BlockPlace,
  { findings = 3, picks = 3 }: { findings?: number; picks?: number } = {},
): HTMLElement | undefined {
  const { store } = place;
  const found = gapFindings(store.data, findings);
  const picked = gapPicks(store.data, picks, roomToday(store.data));
  if (found.length + picked.length === 0) return undefined;
  return makeDiv(
    'gap-box',
    found.map((each) => findingCard(place, each)),
    picked.length > 0 &&
      makeDiv('dash-list-head', found.length > 0 ? 'Something to do about it' : 'Worth doing'),
    picked.map((each) => pickRow(store, each)),
  );
}

if (capacityBlocksEnabled) {
  registerBlockKinds({
    gap: { draw: ({ block, ...place }) => renderGapBox(place, block.config) ?? makeDiv('') },
  });
}
