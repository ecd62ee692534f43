import type { PlanDocument } from '#plan/document/plan-document.ts';
import { currentSpaceId } from '#plan/lists/current-space.ts';

/**
 * The notebook for a new note that belongs to nothing else: the first one of the space that the person looks at. A note
 * outside all notebooks is in no space, so it would vanish from there as soon as it is written.
 */
export function homeNotebookId({ notepads }: PlanDocument): string | undefined {
  const space = currentSpaceId();
  if (!space) return undefined;
  const [first] = notepads
    .filter(({ spaceId, secluded }) => spaceId === space && !secluded)
    .sort((a, b) => a.order - b.order);
  return first?.id;
}
