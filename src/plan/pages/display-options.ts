/** One choice that a person sees by its label; its id is what is stored. */
export interface DisplayOption {
  id: string;
  label: string;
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
    long: 'Shows tasks, notes or habits from any list that match your rules (pillar, date, status…). It holds nothing itself, so items join or leave on their own as they change.',
  },
] as const;

/** The parts of a task's card that a block can hide. `block-frame.css` hides them, by their classes on the card. */
export const taskCardParts: readonly DisplayOption[] = [
  { id: 'desc', label: 'Description' },
  { id: 'where', label: 'List' },
  { id: 'when', label: 'Scheduled day' },
  { id: 'time', label: 'Time of day' },
  { id: 'due', label: 'Deadline' },
  { id: 'est', label: 'Duration' },
  { id: 'tags', label: 'Tags' },
  { id: 'stage', label: 'Workflow' },
  { id: 'extras', label: 'Repeat and reminder icons' },
];

/** The parts of a habit's card that a block can hide. */
export const habitCardParts: readonly DisplayOption[] = [
  { id: 'rule', label: 'How often' },
  { id: 'week', label: 'This week’s dots' },
  { id: 'today', label: 'Today’s count' },
];

/** The parts of a note's card that a block can hide. */
export const noteCardParts: readonly DisplayOption[] = [
  { id: 'image', label: 'Picture' },
  { id: 'title', label: 'Title' },
  { id: 'body', label: 'Preview of the text' },
  { id: 'meta', label: 'When it was written' },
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
