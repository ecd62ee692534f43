import { framePieces } from './frame-pieces.ts';
import type { ShellCore } from './shell-core.ts';

/** Chooses the part of the plan that all pages show. */
export function spaceChip({ store, go }: ShellCore): HTMLElement | null | undefined {
  return framePieces.renderSpaceSwitcher?.(store, { manage: () => go('settings', 'spaces') });
}
