import './shared-mark.css';
import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import { computed } from '#foundation/signals.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import type { SharedKind } from '#plan/sharing/share-state.ts';

/** The number of other people who are members of one of the person's items, or invited to it. */
export function sharedWith(kind: SharedKind, id: string): number {
  return computed(() => {
    const engine = getShareEngine();
    const share = engine?.shareOf(kind, id);
    return share ? (engine?.membersOf(share.id).length ?? 0) : 0;
  });
}

/** The icon on an item that the person shares with others. Null if it isn't shared. */
export function sharedMark(kind: SharedKind, id: string): HTMLElement | null {
  if (sharedWith(kind, id) === 0) return null;
  return buildElement(
    'span',
    { class: 'shared-mark', title: 'Shared', role: 'img', 'aria-label': 'Shared' },
    buildIcon(iconPaths.people, 14),
  );
}
