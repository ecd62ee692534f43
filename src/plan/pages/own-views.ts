import type { IdMaker } from '#plan/document/ids.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import { newLayoutRow } from './layout-edits.ts';

/** What the text block of a new view says. */
export const arrangeHelpText =
  'Press Arrange to add, move, hide or remove blocks. Add tasks, notes and habits with the + at the bottom of each column. Delete this text box under Arrange when you no longer need it.';

/** The same text in earlier versions. Views that were made then still store it. */
export const legacyArrangeHelpText =
  'Press Arrange to add, move, hide or remove blocks. Add tasks, notes and habits with the + at the bottom of each column. Delete this text when you no longer need it.';

/** The text block that a new view starts with. */
export function starterTextBlock(makeId: IdMaker): Block {
  return { id: makeId('bl'), kind: 'text', title: '', config: { body: arrangeHelpText } };
}

/** A new view of the person's own: help in its header, an empty body, and a hidden footer. */
export function newOwnView(makeId: IdMaker, name = 'My view'): Dashboard {
  const header = newLayoutRow(makeId, 'header');
  header.columns[0]?.blocks.push(starterTextBlock(makeId));
  const footer = { ...newLayoutRow(makeId, 'footer'), hidden: true };
  return { id: makeId('db'), name, order: 0, rows: [header, newLayoutRow(makeId, 'body'), footer] };
}
