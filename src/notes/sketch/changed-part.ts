import type { Sketch, SketchStroke } from '#plan/document/sketch-types.ts';
import { type Box, boxAround, textBoxBounds, widened } from '#plan/notes/sketch/bounds.ts';

/** What is different between two states of a sketch. */
export interface ChangedPart {
  /** The part that is to be painted anew. */
  part: Box | undefined;
  /** Strokes that then come on top of everything. */
  added: readonly SketchStroke[];
}

/** Items that only one of two lists has. Most often these stand together, and the rest need not be looked at. */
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

/** The strokes that were drawn since then, if nothing else has happened to the strokes. */
function drawnSince(before: Sketch, after: Sketch): readonly SketchStroke[] {
  const isAsBefore = before.strokes.every((stroke, index) => stroke === after.strokes[index]);
  return isAsBefore ? after.strokes.slice(before.strokes.length) : [];
}

/** Finds what has to be painted anew, so that a change costs no more than what it is about; none when it is all. */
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
    // Letters may reach out of their box.
    ...onlyInOne(before.texts, after.texts).map((text) => widened(textBoxBounds(text), text.size / 2)),
  ];
  const isCovered = after.texts?.length || after.imgs?.some(({ front }) => front);
  const added = isCovered ? [] : drawnSince(before, after);
  const strokes = added.length ? [] : onlyInOne(before.strokes, after.strokes);
  const boxes = strokes.map(boxOf).filter((box) => box !== undefined);
  return { part: boxAround([...pages, ...covers, ...boxes]), added };
}
