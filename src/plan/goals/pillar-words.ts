import type { Pillar, Stance } from '#plan/document/goal-types.ts';

/** Words of a rating from 1 to 5. */
export const satisfactionLabels: Readonly<Record<number, string>> = {
  1: 'Very unsatisfied',
  2: 'Unsatisfied',
  3: 'Neutral',
  4: 'Satisfied',
  5: 'Very satisfied',
};

/** How satisfied the person is with a pillar, in words. */
export function satisfactionLabel(satisfaction: Pillar['satisfaction']): string {
  return satisfactionLabels[satisfaction ?? 0] ?? 'Not rated';
}

/** The colour of a rating, or a muted one if there is none. */
export function satisfactionColor(satisfaction: Pillar['satisfaction']): string {
  return satisfactionLabels[satisfaction ?? 0] ? `var(--sat-${satisfaction})` : 'var(--ink-4)';
}

export const stanceLabels: Readonly<Record<Stance, string>> = {
  improving: 'Growing',
  maintaining: 'Steady',
  deferred: 'Resting',
  untracked: 'Not set',
};
