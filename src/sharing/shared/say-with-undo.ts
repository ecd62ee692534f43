import { holdsSoFar } from '#cloud/sharing/next-try.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { actionToast } from '#foundation/ui/toasts.ts';

/**
 * Makes a change to something that others share, and offers to undo it once it holds. If it is refused, the engine says
 * why.
 */
export async function sayWithUndo(
  engine: ShareEngine,
  says: string,
  change: () => Promise<boolean>,
): Promise<void> {
  const changed = change();
  const step = engine.lastUndo;
  if (await holdsSoFar(changed)) actionToast(says, 'Undo', () => void engine.undoThis(step));
}
