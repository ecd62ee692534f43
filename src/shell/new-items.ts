import type { BoardRef } from '#foundation/basic-types.ts';
import { boardRecord } from '#plan/lists/board-reads.ts';
import { framePieces } from './frame-pieces.ts';
import { type CreateKind, openScreen } from './openers.ts';
import type { ShellCore } from './shell-core.ts';
import { startNewLink } from './sidebar/add-link-panel.ts';

const everywhere: readonly CreateKind[] = ['task', 'event', 'note', 'habit'];

const leadOnPage: Readonly<Partial<Record<string, readonly CreateKind[]>>> = {
  calendar: ['event', 'task', 'habit'],
  notepads: ['notebook', 'note', 'link'],
  notes: ['note', 'notebook', 'link'],
  notepad: ['note', 'notebook', 'link'],
  pillars: ['pillar', 'goal', 'note'],
  planner: ['task', 'event', 'habit', 'note'],
};

/** The board on the current page. */
function boardOfPage({ store, current, query }: ShellCore): BoardRef | undefined {
  if (current !== 'goal' && current !== 'project' && current !== 'list') return undefined;
  const board: BoardRef = { kind: current, id: query };
  return boardRecord(store.data, board) && board;
}

/** The kinds of items that are most likely on the current page. */
function newOrderLead(shell: ShellCore): readonly CreateKind[] {
  const { current, mode } = shell;
  const onPage = leadOnPage[current];
  if (onPage) return onPage;
  if (mode === 'calendar' || mode === 'notes') return leadOnPage[mode] ?? everywhere;
  if (mode === 'orvane') return ['goal', 'pillar', 'habit', 'note'];
  if (current === 'habits' || current === 'habitreview') return ['habit', 'task', 'note'];
  if (boardOfPage(shell)) return ['task', 'habit', 'note'];
  return mode === 'do' ? [...everywhere, 'list', 'view'] : everywhere;
}

/** All kinds of items that can be created. Those that fit the page come first. */
export function newOrder(shell: ShellCore): CreateKind[] {
  return [...new Set([...newOrderLead(shell), ...everywhere])];
}

/**
 * Opens the Create sheet. Without a kind, it starts with the one that fits the page best. On a list or notebook
 * that others share, this is an item there, for which the page has its own form: the Create sheet only adds to the
 * person's own plan.
 */
export function openNewItem(shell: ShellCore, kind?: CreateKind): void {
  const { store, toast, go, current, query } = shell;
  // A kind that the person has chosen is for their own plan.
  const addToShared = current === 'shared' && !kind && framePieces.adderOnShared?.(store, query);
  if (addToShared) {
    addToShared();
    return;
  }
  const order = newOrder(shell);
  openScreen('openNew', store, {
    kind: kind ?? order[0] ?? 'task',
    anyKind: kind === undefined,
    order,
    board: boardOfPage(shell),
    toast,
    go,
    openLinks: () => startNewLink(shell),
  });
}
