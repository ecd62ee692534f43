import type { PlanDocument } from './plan-document.ts';

/**
 * The parts of a plan that can show pictures. The trash counts, because what is restored from it needs its pictures.
 */
const parts = ['notes', 'tasks', 'goals', 'dashboards', 'pillarVisions', 'settings', 'trash'] as const;

// No valid record is nested this deeply. The limit keeps a broken one from holding up the search.
const deepest = 12;

function collectIn(value: unknown, depth: number, found: Set<string>): void {
  if (typeof value !== 'object' || value === null || depth > deepest) return;
  for (const [key, part] of Object.entries(value)) {
    if (key !== 'imageId') collectIn(part, depth + 1, found);
    else if (typeof part === 'string' && part) found.add(part);
  }
}

/** The ids of all stored pictures that the plan shows somewhere, each once. It reads the whole plan. */
export function collectImageIdsInUse(plan: PlanDocument): string[] {
  const found = new Set<string>();
  for (const key of parts) collectIn(plan[key], 0, found);
  const { avatarImageId } = plan.settings;
  if (avatarImageId) found.add(avatarImageId);
  return [...found];
}
