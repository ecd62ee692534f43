import type { AssistantRef, CoachPrefs } from '#plan/document/settings-types.ts';

/** What the Assistant may do in a part of the plan. */
export type AccessLevel = 'none' | 'read' | 'create' | 'delete';

/** The levels with their names, lowest first. */
export const accessLevels: readonly { id: AccessLevel; label: string }[] = [
  { id: 'none', label: 'None' },
  { id: 'read', label: 'Read only' },
  { id: 'create', label: 'Read / Create' },
  { id: 'delete', label: 'Read / Create / Delete' },
];

export type AssistantArea = 'events' | 'tasks' | 'habits' | 'notes' | 'goals' | 'pillars';

/** The parts of a plan for which access can be granted. */
export const assistantAreas: readonly { id: AssistantArea; label: string }[] = [
  { id: 'events', label: 'Calendar events' },
  { id: 'tasks', label: 'Tasks' },
  { id: 'habits', label: 'Habits' },
  { id: 'notes', label: 'Notes' },
  { id: 'goals', label: 'Goals and projects' },
  { id: 'pillars', label: 'Pillars and Vision board' },
];

const usualLevel: AccessLevel = 'create';

/** The position of a level among the levels, the lowest being 0. */
export function accessRank(level: AccessLevel): number {
  return accessLevels.findIndex(({ id }) => id === level);
}

function levelOr<Other>(value: unknown, other: Other): AccessLevel | Other {
  return accessLevels.find(({ id }) => id === value)?.id ?? other;
}

/** The level that was chosen for all areas, or "custom" when each area has its own. */
export function generalAccessLevel(coach: CoachPrefs | undefined): AccessLevel | 'custom' {
  return coach?.general === 'custom' ? 'custom' : levelOr(coach?.general, usualLevel);
}

/** What the Assistant may do in an area. */
export function areaAccessLevel(coach: CoachPrefs | undefined, area: AssistantArea): AccessLevel {
  const general = generalAccessLevel(coach);
  return general === 'custom' ? levelOr(coach?.kinds?.[area], usualLevel) : general;
}

export function assistantMay(
  coach: CoachPrefs | undefined,
  area: AssistantArea,
  need: Exclude<AccessLevel, 'none'>,
): boolean {
  return accessRank(areaAccessLevel(coach, area)) >= accessRank(need);
}

/** Whether the person has told the Assistant to keep out of something. */
export function isPrivateItem(
  coach: CoachPrefs | undefined,
  kind: AssistantRef['kind'],
  id: string | null | undefined,
): boolean {
  return Boolean(id) && (coach?.privateRefs ?? []).some((ref) => ref.kind === kind && ref.id === id);
}

export function anyPillarPrivate(coach: CoachPrefs | undefined, ids: readonly string[]): boolean {
  return ids.some((id) => isPrivateItem(coach, 'pillar', id));
}
