import type { BoardKind } from '#foundation/basic-types.ts';

/** Something that a board can have in addition to its tasks. */
export interface ListFeature {
  id: string;
  label: string;
  blurb: string;
  /** The kind of board that it requires; absent: any. */
  needs?: BoardKind;
  /** Features that must be on as well. */
  requires: readonly string[];
  /** The fields of the board that belong to it. */
  fields: readonly string[];
  /** The blocks on the page of a board that show the feature. */
  blocks: readonly string[];
  /** The pane of the board's settings that has it. */
  pane?: { id: string; label: string };
  /** The board has the feature because of its kind, no matter what its page shows. */
  fromRecord?: true;
  /** What is lost when a board gives up the feature, and its kind with it. */
  removalCost?: string;
}

/** Every feature of boards, in the order in which they are offered. */
export const listFeatures: readonly ListFeature[] = [
  {
    id: 'deadline',
    label: 'Deadline',
    blurb: 'The day by which all of this should be done.',
    needs: 'project',
    requires: [],
    fields: ['targetDate'],
    blocks: ['deadline'],
  },
  {
    id: 'goal',
    label: 'Goal',
    blurb: 'A finish line: what you are after, why, and how you will know that you got there.',
    needs: 'goal',
    requires: [],
    fields: ['why', 'outcome', 'measure', 'plan', 'cadencePerWeek'],
    blocks: [],
    pane: { id: 'goal', label: 'Goal' },
    fromRecord: true,
    removalCost:
      'Its measure and where it started have nowhere to live on a plain list, so they go, and with them its milestones, target date, weekly rhythm, comments, history, photo and background for the Assistant. Its name, columns, notes, sharing and own tasks stay, and its tasks in the Inbox come along. Those on other lists stay there and are no longer part of it.',
  },
  {
    id: 'goalbar',
    label: 'Goal progress',
    blurb: 'How far the goal has come, by its measure.',
    needs: 'goal',
    requires: ['goal'],
    fields: ['measure'],
    blocks: ['measure'],
  },
  {
    id: 'progress',
    label: 'Task progress',
    blurb: 'How many of its tasks are done.',
    requires: [],
    fields: [],
    blocks: ['progress'],
  },
  {
    id: 'coach',
    label: 'Assistant background',
    blurb: 'What the Assistant should know about this goal.',
    needs: 'goal',
    requires: [],
    fields: ['context'],
    blocks: ['coach'],
  },
  {
    id: 'gtasks',
    label: 'Google Tasks',
    blurb: 'Keeps its tasks the same as those of a list in Google Tasks.',
    requires: [],
    fields: ['gtaskList'],
    blocks: [],
    pane: { id: 'gtasks', label: 'Google Tasks' },
  },
  {
    id: 'calendar',
    label: 'Google Calendar',
    blurb: 'Shows the events of a calendar that belongs with it.',
    requires: [],
    fields: [],
    blocks: [],
    pane: { id: 'calendar', label: 'Google Calendar' },
  },
  {
    id: 'checkin',
    label: 'Assistant check-in',
    blurb: 'A regular look at how it is going, with the Assistant.',
    requires: [],
    fields: [],
    blocks: ['checkin'],
  },
];

/** A feature by its id. */
export function listFeature(id: string): ListFeature | undefined {
  return listFeatures.find((feature) => feature.id === id);
}

/** Ranks the kinds of board, from the simplest to the one that can have every feature. */
export const boardKindRanks: Readonly<Record<BoardKind, number>> = { list: 0, project: 1, goal: 2 };

function needsAtLeast(feature: ListFeature, kind: BoardKind): boolean {
  return boardKindRanks[feature.needs ?? 'list'] >= boardKindRanks[kind];
}

/** The simplest kind of board that can have all of these features. */
export function boardKindForFeatures(on: ReadonlySet<string>): BoardKind {
  const kinds: readonly BoardKind[] = ['goal', 'project'];
  const features = listFeatures.filter(({ id }) => on.has(id));
  return kinds.find((kind) => features.some((feature) => needsAtLeast(feature, kind))) ?? 'list';
}

/**
 * The features that keep another one from being switched off. A board that has its kind because of that feature can't
 * give it up while others need more than a list: no page shows a project, so all of it would be out of sight.
 */
export function featureBlockers(id: string, kind: BoardKind, on: ReadonlySet<string>): ListFeature[] {
  const feature = listFeature(id);
  if (!feature?.fromRecord || feature.needs !== kind) return [];
  return listFeatures.filter((other) => other.id !== id && on.has(other.id) && other.needs);
}

/** What switching a feature off would lose for good. Empty if nothing would be lost, or if it can't be switched off. */
export function featureRemovalCost(id: string, kind: BoardKind, on: ReadonlySet<string>): string {
  const feature = listFeature(id);
  if (!feature?.removalCost || !needsAtLeast(feature, kind)) return '';
  return featureBlockers(id, kind, on).length ? '' : feature.removalCost;
}
