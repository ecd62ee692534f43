/** One choice that a person sees by its label; its id is what is stored. */
export interface DisplayOption {
  id: string;
  label: string;
}

/**
 * A part of an item's card that can be hidden. `className` is its class on the card, by which `block-frame.css` hides
 * it.
 */
export interface CardPart extends DisplayOption {
  className: string;
}

/** The two kinds of box that hold items, as help and search explain them. */
export const boxKinds = [
  {
    id: 'items',
    name: 'Item Box',
    kind: 'a place',
    short: 'This list’s own items, in columns or rows.',
    long: 'Holds this list’s own items, in columns or rows you set up. Things stay here until you move them.',
  },
  {
    id: 'feed',
    name: 'Feed Box',
    kind: 'a live list',
    short: 'A live list of items from any list that match your rules.',
    long: 'Shows tasks, notes or habits from any list that match your rules (tag, pillar, date, status…). It holds nothing itself, so items join or leave on their own as they change.',
  },
] as const;

/** The parts of a task's card that a block can hide. */
export const taskCardParts: readonly CardPart[] = [
  { id: 'desc', label: 'Description', className: 'task-note' },
  { id: 'where', label: 'List', className: 'm-where' },
  { id: 'when', label: 'Scheduled day', className: 'm-when' },
  { id: 'time', label: 'Time of day', className: 'm-time' },
  { id: 'due', label: 'Deadline', className: 'm-due' },
  { id: 'est', label: 'Duration', className: 'm-est' },
  { id: 'tags', label: 'Tags', className: 'm-tags' },
  { id: 'stage', label: 'Workflow', className: 'stage-chip' },
  { id: 'extras', label: 'Repeat and reminder icons', className: 'm-extra' },
];

/** The parts of a habit's card that a block can hide. */
export const habitCardParts: readonly CardPart[] = [
  { id: 'rule', label: 'How often', className: 'habit-card-rule' },
  { id: 'week', label: 'This week’s dots', className: 'habit-card-week' },
  { id: 'today', label: 'Today’s count', className: 'habit-card-today' },
];

/** The parts of a note's card that a block can hide. */
export const noteCardParts: readonly CardPart[] = [
  { id: 'image', label: 'Picture', className: 'note-ref-image' },
  { id: 'title', label: 'Title', className: 'note-ref-head' },
  { id: 'body', label: 'Preview of the text', className: 'note-ref-body' },
  { id: 'meta', label: 'When it was written', className: 'note-ref-meta' },
];

/** The parts of a goal's card in a Feed Box. */
export const visionCardFields = [
  { id: 'photo', label: 'Photo' },
  { id: 'title', label: 'Title' },
  { id: 'outcome', label: 'Finish line' },
  { id: 'date', label: 'Target date' },
  { id: 'pillar', label: 'Pillar' },
  { id: 'stage', label: 'Stage' },
] as const;

/** A part of a goal's card in a Feed Box. */
export type VisionCardField = (typeof visionCardFields)[number]['id'];

/** Which parts a goal's card shows while nothing else was chosen. */
export const visionCardDefaults: Readonly<Record<VisionCardField, boolean>> = {
  photo: true,
  title: true,
  outcome: false,
  date: true,
  pillar: true,
  stage: false,
};

/** How note cards look in a block; the first is the default. */
export const noteCardStyles: readonly DisplayOption[] = [
  { id: 'folded', label: 'Folded corner' },
  { id: 'sticky', label: 'Sticky note' },
  { id: 'card', label: 'Plain card' },
];
