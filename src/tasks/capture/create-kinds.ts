import type { CreateKind } from '#shell/openers.ts';

/** All kinds of items that can be created, in the order of the menu. */
export const ALL_KINDS: readonly CreateKind[] = [
  'task',
  'habit',
  'note',
  'event',
  'zone',
  'goal',
  'pillar',
  'list',
  'view',
  'folder',
  'notebook',
  'link',
];

/** The name of each kind. */
export const createKindLabels: Readonly<Record<CreateKind, string>> = {
  task: 'Task',
  habit: 'Habit',
  note: 'Note',
  event: 'Event',
  zone: 'Dedicated zone',
  goal: 'Goal',
  pillar: 'Pillar',
  list: 'List',
  view: 'View',
  folder: 'Folder',
  notebook: 'Notebook',
  link: 'Link',
};

/** The name of the action that creates an item of each kind. */
export const NEW_LABEL = Object.fromEntries(
  ALL_KINDS.map((kind) => [kind, `New ${createKindLabels[kind].toLowerCase()}`]),
) as Readonly<Record<CreateKind, string>>;

/** The placeholder of the title for each kind. */
export const createTitlePlaceholders: Readonly<Record<CreateKind, string>> = {
  task: 'Add title',
  habit: 'Add title',
  note: 'Add title',
  event: 'Add title',
  zone: 'Work, Fitness, Family time…',
  goal: 'Add title',
  pillar: 'Health, Family, Money, Craft…',
  list: 'Errands, Reading, Someday…',
  view: 'Money, Weekend, Deep work…',
  folder: 'Name the folder',
  notebook: 'Name the notebook',
  link: 'Link',
};
