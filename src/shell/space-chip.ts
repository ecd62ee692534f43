import { framePieces } from './frame-pieces.ts';
import type { ShellCore } from './shell-core.ts';

/** The menu that chooses the space for all pages. */
export function spaceChip({ store, go }: ShellCore): HTMLElement | null | undefined {
  return framePieces.renderSpaceSwitcher(store, { manage: () => go('settings', 'spaces') });
}
