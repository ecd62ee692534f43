import type { Sketch, SketchStroke } from '#plan/document/sketch-types.ts';
import { type Box, boxAround, textBoxBounds, widened } from '#plan/notes/sketch/bounds.ts';

/** The difference between two states of a sketch. */
export interface ChangedPart {
  /** The area that has to be repainted. */
  part: Box | undefined;
  /** Strokes that are then painted on top of everything. */
  added: readonly SketchStroke[];
}

/**
 * Items that are in only one of two lists. These are usually next to each other, so equal items at both ends are
 * skipped.
 */
function onlyInOne<Item>(before: readonly Item[] = [], after: readonly Item[] = []): Item[] {
  if (before === after) return [];
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start += 1;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end += 1;
  const old = new Set(before.slice(start, before.length - end));
  const own = new Set(after.slice(start, after.length - end));
  return [...old, ...own].filter((item) => !old.has(item) || !own.has(item));
}

/** The strokes that were added at the end, if the other strokes are unchanged. */
function drawnSince(before: Sketch, after: Sketch): readonly SketchStroke[] {
  const isAsBefore = before.strokes.every((stroke, index) => stroke === after.strokes[index]);
  return isAsBefore ? after.strokes.slice(before.strokes.length) : [];
}

/**
 * Finds the area that has to be repainted after a change, so that small changes are cheap. Undefined if everything has
 * to be repainted.
 */
export function changedPart(
  before: Sketch,
  after: Sketch,
  boxOf: (stroke: SketchStroke) => Box | undefined,
): ChangedPart | undefined {
  const isSamePaper = (['pw', 'ph', 'dir', 'bg', 'paper'] as const).every(
    (field) => before[field] === after[field],
  );
  if (!isSamePaper || after.w < before.w || after.h < before.h) return undefined;
  const pages: Box[] = [];
  if (after.w > before.w) pages.push({ x: before.w, y: 0, w: after.w - before.w, h: after.h });
  if (after.h > before.h) pages.push({ x: 0, y: before.h, w: after.w, h: after.h - before.h });

  const covers = [
    ...onlyInOne(before.imgs, after.imgs),
    // Letters can extend beyond their text box.
    ...onlyInOne(before.texts, after.texts).map((text) => widened(textBoxBounds(text), text.size / 2)),
  ];
  const isCovered = after.texts?.length || after.imgs?.some(({ front }) => front);
  const added = isCovered ? [] : drawnSince(before, after);
  const strokes = added.length ? [] : onlyInOne(before.strokes, after.strokes);
  const boxes = strokes.map(boxOf).filter((box) => box !== undefined);
  return { part: boxAround([...pages, ...covers, ...boxes]), added };
}
