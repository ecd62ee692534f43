/** What an outside AI app may do with a part of the plan. No app may ever delete anything. */
export type AiAppLevel = 'none' | 'read' | 'create' | 'write';

/** The levels with their names, lowest first. */
export const aiAppLevelNames: ReadonlyMap<AiAppLevel, string> = new Map([
  ['none', 'Hidden'],
  ['read', 'Read'],
  ['create', 'Read and create'],
  ['write', 'Read, create and change'],
]);

const ranks: readonly AiAppLevel[] = [...aiAppLevelNames.keys()];

export type AiAppArea = 'tasks' | 'habits' | 'notes' | 'goals' | 'pillars' | 'events';

/** The parts of a plan for which access can be granted, each with the highest level that it can get. */
export const aiAppAreas: readonly { id: AiAppArea; label: string; most: AiAppLevel }[] = [
  { id: 'tasks', label: 'Tasks and lists', most: 'write' },
  { id: 'habits', label: 'Habits', most: 'write' },
  { id: 'notes', label: 'Notes', most: 'write' },
  { id: 'goals', label: 'Goals', most: 'write' },
  { id: 'pillars', label: 'Pillars and Vision board', most: 'read' },
  { id: 'events', label: 'Orvane-only events', most: 'read' },
];

/** The access that an AI app was granted; `kinds` holds the levels of a "custom" one. */
export interface AiAppAccess {
  scope?: string;
  kinds?: Readonly<Partial<Record<string, unknown>>> | null;
}

/** Whether a level allows at least what another one does. */
export function levelAtLeast(level: AiAppLevel, other: AiAppLevel): boolean {
  return ranks.indexOf(level) >= ranks.indexOf(other);
}

export function isAiAppLevel(value: unknown): value is AiAppLevel {
  return ranks.some((level) => level === value);
}

/** What an AI app may do with a part of the plan. */
export function aiAppAreaLevel({ scope, kinds }: AiAppAccess, area: AiAppArea): AiAppLevel {
  const asked = scope === 'custom' ? kinds?.[area] : scope;
  const isGranted = isAiAppLevel(asked) && (scope === 'custom' || asked !== 'none');
  const level = isGranted ? asked : 'read';
  const most = aiAppAreas.find(({ id }) => id === area)?.most ?? 'none';
  return levelAtLeast(level, most) ? most : level;
}
