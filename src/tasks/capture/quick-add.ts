import { surroundings } from '#foundation/signals.ts';
import { whenShellStarts } from '#shell/layers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openNew } from './create-sheet.ts';
import type { QuickAddRequest } from './quick-add-dialog.ts';

type QuickAddHost = (request: QuickAddRequest) => void;

let store: PlanStore | undefined;
let host: QuickAddHost | undefined;
let closeDialog: (() => void) | undefined;

/** Sets the plan for quick adding. If a host is given, it handles the requests instead of the small dialog. */
export function setQuickAddHost(plan: PlanStore, takesRequests?: QuickAddHost): void {
  if (!host !== !takesRequests) surroundings.note();
  store = plan;
  host = takesRequests;
}

/** Whether a host handles the requests. */
export function hasQuickAddHost(): boolean {
  return host !== undefined;
}

/** Closes the small dialog and keeps its text as a draft. Returns whether the dialog was open. */
export function closeQuickAdd(): boolean {
  const wasOpen = closeDialog !== undefined;
  closeDialog?.();
  return wasOpen;
}

/** Opens the small dialog. Its code loads only now, because the application always has a host. */
async function openDialog(plan: PlanStore, request: QuickAddRequest): Promise<void> {
  const { openQuickAddDialog } = await import('./quick-add-dialog.ts');
  closeDialog = openQuickAddDialog(plan, request, () => {
    closeDialog = undefined;
  });
}

/** Lets the person add an item that a part of the page has requested. */
export function openQuickAdd(request: QuickAddRequest): void {
  if (!store) return;
  closeQuickAdd();
  if (host) host(request);
  else void openDialog(store, request);
}

whenShellStarts((shell) => {
  setQuickAddHost(shell.store, ({ kind, defaults, onAdd }) => {
    const { listId, day, board } = defaults;
    openNew(shell.store, {
      kind,
      order: [kind],
      board: listId ? { kind: 'list', id: listId } : board,
      ...(day !== undefined && { day }),
      make: (title) => onAdd(title),
      toast: shell.toast,
      go: shell.go,
    });
  });
});
