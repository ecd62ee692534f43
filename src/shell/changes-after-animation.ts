import { onLeavePage } from './shell-state.ts';

const coming = new Set<() => void>();

/**
 * Announces a change that the screen already shows, but that is only made after an animation. Returns a function that
 * makes it, unless that has already happened.
 */
export function announceChange(make: () => void): () => void {
  const makeOnce = () => {
    if (coming.delete(makeOnce)) make();
  };
  coming.add(makeOnce);
  return makeOnce;
}

/**
 * Makes all announced changes now. Otherwise Ctrl+Z would undo the change before them, closing the page would lose them,
 * and the next page would show how it was before them.
 */
export function makeComingChanges(): void {
  for (const make of [...coming]) make();
}

onLeavePage(makeComingChanges);
