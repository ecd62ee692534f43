/*
 * Pairs the editor's icon names with SVG path data, taking the drawings for `image`, `more` and
 * `trash` from the shared set, so that a change there shows here too. The toolbar looks up a path
 * by its name and hands it to `buildIcon` together with a size.
 */
import { iconPaths } from '#foundation/ui/icons.ts';

/** The paths of the sketch editor's icons, in a box of 24 by 24. */
export const sketchIconPaths = {
  pen: 'M4 20l1.2-4.6L16 4.6a2.2 2.2 0 0 1 3.1 0l.3.3a2.2 2.2 0 0 1 0 3.1L8.6 18.8zM14 6.6L17.4 10',
  hl: 'M9 14.5l-2.5 4H4l2-5zM6 13.5l9-9.3a2 2 0 0 1 2.9 0l1.9 1.9a2 2 0 0 1 0 2.9L10.5 18zM12 20.5h8.5',
  eraser:
    'M8.5 19.5l-4.6-4.6a2 2 0 0 1 0-2.8l8-8a2 2 0 0 1 2.8 0l5.2 5.2a2 2 0 0 1 0 2.8l-7.4 7.4zM8 8l7.6 7.6M8.5 19.5H20',
  lasso:
    'M12 4.5c5 0 8.5 2.2 8.5 5.2s-3.5 5.3-8.5 5.3-8.5-2.3-8.5-5.3S7 4.5 12 4.5zM7 14.2a2 2 0 1 0 .9 3.2c.7 1.6-.1 2.9-2 3.6',
  text: 'M5 7V4.5h14V7M12 4.5v15M9 19.5h6',
  image: iconPaths.image,
  undo: 'M8.5 5L4 9.5 8.5 14M4.3 9.5H14a5.2 5.2 0 0 1 0 10.5h-3.5',
  redo: 'M15.5 5L20 9.5 15.5 14M19.7 9.5H10A5.2 5.2 0 0 0 10 20h3.5',
  lock: 'M7 10.5h10a2 2 0 0 1 2 2v6a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2v-6a2 2 0 0 1 2-2zM8 10.5V7.8a4 4 0 0 1 8 0v2.7',
  unlock:
    'M7 10.5h10a2 2 0 0 1 2 2v6a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2v-6a2 2 0 0 1 2-2zM8 10.5V7.3a4 4 0 0 1 7.7-1.5',
  page: 'M14 3.5H8a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2h8a2 2 0 0 0 2-2v-11zM14 3.5v4h4',
  pages:
    'M9 3.5h8.5a2 2 0 0 1 2 2V15a2 2 0 0 1-2 2H9a2 2 0 0 1-2-2V5.5a2 2 0 0 1 2-2zM4 7.5V18a2.5 2.5 0 0 0 2.5 2.5H16',
  more: iconPaths.more,
  copy: 'M10 8.5h8.5a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2H10a2 2 0 0 1-2-2v-8a2 2 0 0 1 2-2zM16 5.5a2 2 0 0 0-2-2H5.5a2 2 0 0 0-2 2V14a2 2 0 0 0 2 2',
  paste:
    'M9 5H7.5a2 2 0 0 0-2 2v11.5a2 2 0 0 0 2 2h9a2 2 0 0 0 2-2V7a2 2 0 0 0-2-2H15M10 3.5h4a1 1 0 0 1 1 1v1.5a1 1 0 0 1-1 1h-4a1 1 0 0 1-1-1V4.5a1 1 0 0 1 1-1z',
  trash: iconPaths.trash,
} as const;

/**
 * Follows the keys above, so a renamed or removed icon becomes a type error wherever the old name
 * is still used. These are not the names of the tools: the tool `erase` has the icon `eraser`, and
 * `img` has `image`.
 */
export type SketchIconName = keyof typeof sketchIconPaths;
