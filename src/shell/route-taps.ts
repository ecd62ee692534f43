import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { openFindPalette } from './find/find-palette.ts';
import { registerLayer } from './layers.ts';
import { openNewItem } from './new-items.ts';
import { type CreateKind, openScreen } from './openers.ts';
import type { ShellCore } from './shell-core.ts';

const createKinds: ReadonlySet<string> = new Set<CreateKind>([
  ...(['task', 'habit', 'note', 'event', 'zone', 'goal'] as const),
  ...(['pillar', 'list', 'view', 'folder', 'notebook', 'link'] as const),
]);

function isCreateKind(kind: string): kind is CreateKind {
  return createKinds.has(kind);
}

function newSketch({ store }: ShellCore): void {
  openScreen('newSketchNote', store, (noteId) => {
    if (noteId) openScreen('openNote', store, noteId, undefined, { large: true });
  });
}

/** Opens the target of a tap, which is recognised by its first word. Returns false if it is none of these. */
function follow(shell: ShellCore, tap: string): boolean {
  const { store, go } = shell;
  // A window must open after its page was drawn, because drawing a new page closes windows.
  const afterDrawing = (open: () => void) => void setTimeout(open);
  const [word, first = '', ...more] = tap.split(':');
  const rest = [first, ...more].join(':');
  const [, share, sharedTask] = /^shared\?q=([^&]+)&task=(.+)$/.exec(tap) ?? [];

  if (tap === 'find') {
    afterDrawing(() => openFindPalette(shell));
  } else if (tap === 'new:sketch') {
    newSketch(shell);
  } else if (word === 'new' && isCreateKind(first)) {
    const listId = more.join(':');
    if (listId) {
      go('list', listId);
      afterDrawing(() => openNewItem(shell, first));
    } else openNewItem(shell, first);
  } else if (word === 'widget' && /^\d+$/.test(rest)) {
    openScreen('setOpenWidget', Number(rest));
    go('settings', 'widgets');
  } else if (word === 'note' && rest) {
    go('notes');
    afterDrawing(() => openScreen('openNote', store, rest, undefined, { large: true }));
  } else if (share && sharedTask) {
    go('shared', share);
    afterDrawing(() => openScreen('openSharedTask', share, sharedTask));
  } else if (word === 'task' && rest) {
    afterDrawing(() => openScreen('openTaskWindow', store, rest));
  } else {
    const day = /^calendar\?q=(\d{4}-\d{2}-\d{2})$/.exec(tap)?.[1];
    if (!day) return false;
    openScreen('setCalendarCursor', day);
    go('calendar');
  }
  return true;
}

let waitingTap: string | undefined;

/**
 * Opens the target of a notification, a widget or a link from the phone app. While a gate is shown, the last tap waits
 * until it is gone.
 */
export function routeTap(shell: ShellCore, tap: string): void {
  if (document.documentElement.classList.contains('is-gated')) {
    waitingTap = tap;
    return;
  }
  const route = tap.replace(/^#/, '');
  if (!follow(shell, route)) moveToHash(route);
}

// Layers are drawn only after all gates. The timeout is necessary because the target redraws the page.
registerLayer((shell) => {
  const tap = waitingTap;
  waitingTap = undefined;
  if (tap !== undefined) setTimeout(() => routeTap(shell, tap));
});
