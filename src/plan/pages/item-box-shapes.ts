import type { BlockConfig } from '#plan/document/layout-types.ts';

/** A way of laying out an Item Box. */
export interface ItemBoxShape {
  id: 'list' | 'strip' | 'kanban' | 'swimlanes';
  label: string;
  blurb: string;
  /** How its lanes divide it: one above the other, side by side, or both ways at once. */
  split: 'down' | 'across' | 'both';
  /** How items run inside a lane. */
  flow: 'down' | 'across';
  /** More words by which a search finds it, in addition to its label and blurb. */
  find: string;
}

const strip: ItemBoxShape = {
  id: 'strip',
  label: 'Strip',
  blurb: 'Cards side by side in a band. Good across the top of a page.',
  split: 'down',
  flow: 'across',
  find: 'band, row, header, shelf, across, tray',
};

const kanban: ItemBoxShape = {
  id: 'kanban',
  label: 'Kanban',
  blurb: 'Columns side by side, each a list. To do, doing, done.',
  split: 'across',
  flow: 'down',
  find: 'trello, columns, lanes, stages, pipeline, side by side',
};

/** Every shape that an Item Box can be stored with. */
export const itemBoxShapes: readonly ItemBoxShape[] = [
  {
    id: 'list',
    label: 'List',
    blurb: 'One thing under the next. Sections down the page if you want them.',
    split: 'down',
    flow: 'down',
    find: 'todo, to do, checklist, stack, top to bottom, simple',
  },
  strip,
  kanban,
  {
    id: 'swimlanes',
    label: 'Swimlanes',
    blurb: 'Columns and bands at once. A task sits where the two cross.',
    split: 'both',
    flow: 'down',
    find: 'grid, matrix, both, lanes, rows and columns, cross',
  },
];

/** While this is off, swimlanes are not offered, and a box that is stored with them is shown as a Kanban. */
export const swimlanesOn: boolean = false;

/** The shapes that a person can choose. */
export const offeredItemBoxShapes: readonly ItemBoxShape[] = itemBoxShapes.filter(
  (shape) => swimlanesOn || shape.id !== 'swimlanes',
);

/** The shape of an Item Box, by its settings. */
export function itemBoxShapeOf(config: BlockConfig): ItemBoxShape {
  const stored = itemBoxShapes.find((shape) => shape.id === config.shape);
  if (stored) return stored.id === 'swimlanes' && !swimlanesOn ? kanban : stored;
  return config.axis === 'row' ? strip : kanban;
}

/** Whether a shape has columns and bands at once. */
export function splitsBothWays(shape: ItemBoxShape): boolean {
  return shape.split === 'both';
}

/** What one lane of an Item Box is called. */
export function dividerWord(shape: ItemBoxShape, slot?: string): 'Divider' | 'Column' {
  return slot === 'band' || shape.split === 'down' ? 'Divider' : 'Column';
}
