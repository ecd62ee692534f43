import type { AssistantProposal, ChangedKind } from './proposals.ts';

/** The texts on the card of a proposal, besides the proposal itself. */
export interface OfferWords {
  kind: string;
  button: string;
  /** The text that says that it is done. */
  result: string;
  /** The label of its undo step. */
  step: string;
}

const kindNames: Readonly<Record<Exclude<AssistantProposal['type'], 'delete' | 'change'>, string>> = {
  task: 'Task',
  habit: 'Habit',
  note: 'Note',
  event: 'Event',
  block: 'Dedicated zone',
  vision: 'Vision',
  goal: 'Goal',
  pillar: 'Pillar',
  list: 'List',
  notebook: 'Notebook',
};

const changedNames: Readonly<Record<ChangedKind, string>> = {
  pillar: 'pillar',
  goal: 'goal',
  vision: 'vision',
  task: 'task',
  habit: 'habit',
  project: 'project',
  event: 'event',
  block: 'dedicated zone',
};

/** The label of the undo step after everything that an answer offers was added. */
export const addedStep = 'Added what Assistant suggested';

export function offerWords(item: AssistantProposal): OfferWords {
  if (item.type === 'delete') {
    const step = 'Deleted what Assistant suggested';
    return { kind: `Delete ${item.kind}`, button: 'Delete it', result: 'Deleted', step };
  }
  if (item.type === 'change') {
    const step = 'Made the change Assistant suggested';
    return { kind: `Change ${changedNames[item.kind]}`, button: 'Apply', result: 'Applied', step };
  }
  return { kind: kindNames[item.type], button: 'Add it', result: 'Added', step: addedStep };
}
