import { shortDateLabel, todayKey } from '#foundation/dates.ts';
import { cutText, foldSpaces } from '#foundation/text.ts';
import type { Note } from '#plan/document/note-types.ts';
import type {
  PageShape,
  Sketch,
  SketchPicture,
  SketchStroke,
  SketchText,
  StoredSketch,
  StrokeTool,
} from '#plan/document/sketch-types.ts';
import {
  pictureSides,
  sketchPagesMax,
  sketchPicturesMax,
  sketchTextSizes,
  sketchTextsMax,
  strokeSizes,
  textLengthMax,
  within,
} from './limits.ts';

/** The ink of a stroke that has no colour of its own. */
export const defaultInk = '#1f2328';

const leastSide = 100;
const longestPageSide = 4000;
const defaultStrokeSize = 4;
const tools: ReadonlySet<unknown> = new Set<StrokeTool>(['pen', 'hl', 'pencil', 'fountain', 'marker']);
const shapes: ReadonlySet<unknown> = new Set<PageShape>(['p', 'l', 'f']);
const rulings: ReadonlySet<unknown> = new Set<Sketch['bg']>(['lined', 'grid', 'dots']);
const papers: ReadonlySet<unknown> = new Set<Sketch['paper']>(['cream', 'dark']);

type Fields = Readonly<Record<string, unknown>>;

const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null;

const listOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : []);

const colourOf = (value: unknown): string =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value) ? value : defaultInk;

/** Whole numbers that all lie between the two limits, or nothing. */
function wholeNumbers(values: readonly unknown[], least: number, most: number): number[] | undefined {
  const numbers = values.map((value) => Math.round(Number(value ?? Number.NaN)));
  return numbers.every((number) => number >= least && number <= most) ? numbers : undefined;
}

const coordinates = (...values: unknown[]) =>
  wholeNumbers(values, -Number.MAX_SAFE_INTEGER, Number.MAX_SAFE_INTEGER);

function readStroke({ t, c, s, p }: Fields): SketchStroke | undefined {
  if (typeof p !== 'string' || !/^[\d,-]*$/.test(p)) return undefined;
  const tool = tools.has(t) ? (t as StrokeTool) : 'pen';
  return { t: tool, c: colourOf(c), s: within(strokeSizes, Number(s) || defaultStrokeSize), p };
}

function readPicture({ id, imageId, x, y, w, h, front }: Fields): SketchPicture | undefined {
  if (typeof id !== 'string' || typeof imageId !== 'string' || !/^[\w-]{1,80}$/.test(imageId))
    return undefined;
  const [left, top] = coordinates(x, y) ?? [];
  const [width, height] = wholeNumbers([w, h], pictureSides.least, pictureSides.most) ?? [];
  if (left === undefined || top === undefined || !width || !height) return undefined;
  return { id, imageId, x: left, y: top, w: width, h: height, ...(front ? { front: true } : {}) };
}

function readText({ id, x, y, size, c, v }: Fields): SketchText | undefined {
  if (typeof id !== 'string' || typeof v !== 'string' || !v.trim()) return undefined;
  const [left, top, letters] = coordinates(x, y, size) ?? [];
  if (left === undefined || top === undefined || letters === undefined) return undefined;
  return {
    id,
    x: left,
    y: top,
    size: within(sketchTextSizes, letters),
    c: colourOf(c),
    v: cutText(v, textLengthMax),
  };
}

function readAll<Item>(value: unknown, read: (fields: Fields) => Item | undefined, most?: number): Item[] {
  const items: Item[] = [];
  for (const fields of listOf(value)) {
    const item = read(fields);
    if (item !== undefined) items.push(item);
    if (items.length === most) break;
  }
  return items;
}

/** Reads a stored sketch and leaves out what is not valid in it; undefined if the value is no sketch at all. */
export function normalizeSketch(value: unknown): Sketch | undefined {
  if (!isRecord(value) || typeof value.id !== 'string') return undefined;
  const { id, updatedAt, o, dir, bg, paper } = value;
  const [w, h] = wholeNumbers([value.w, value.h], leastSide, longestPageSide * sketchPagesMax) ?? [];
  if (w === undefined || h === undefined) return undefined;
  const [pw, ph] = wholeNumbers([value.pw, value.ph], leastSide, longestPageSide) ?? [];
  const imgs = readAll(value.imgs, readPicture, sketchPicturesMax);
  const texts = readAll(value.texts, readText, sketchTextsMax);
  return {
    id,
    w,
    h,
    strokes: readAll(value.strokes, readStroke),
    updatedAt: typeof updatedAt === 'string' ? updatedAt : new Date().toISOString(),
    ...(shapes.has(o) && { o: o as PageShape }),
    ...(pw !== undefined && ph !== undefined && { pw, ph }),
    ...(dir === 'right' && { dir }),
    ...(imgs.length > 0 && { imgs }),
    ...(texts.length > 0 && { texts }),
    ...(rulings.has(bg) && { bg: bg as NonNullable<Sketch['bg']> }),
    ...(papers.has(paper) && { paper: paper as NonNullable<Sketch['paper']> }),
  };
}

// Stored sketches are replaced, never changed, so each has to be read only once.
const read = new WeakMap<object, Sketch | null>();

/** The sketches of a note that can be read, in their order. */
export function sketchesOf(note: Pick<Note, 'sketches'> | undefined): Sketch[] {
  const stored = Array.isArray(note?.sketches) ? note.sketches : [];
  return stored.flatMap((value) => {
    if (!isRecord(value)) return [];
    const known = read.get(value);
    const sketch = known === undefined ? (normalizeSketch(value) ?? null) : known;
    read.set(value, sketch);
    return sketch ?? [];
  });
}

/** The title of a note that begins with a sketch and no words. */
export function sketchNoteTitle(): string {
  return `Sketch ${shortDateLabel(todayKey())}`;
}

const wordsLength = 200;

/** The text on a sketch, from top to bottom. */
export function sketchWords({ texts = [] }: Pick<Sketch, 'texts'>): string {
  const words = texts.toSorted((a, b) => a.y - b.y || a.x - b.x).map(({ v }) => v);
  return cutText(foldSpaces(words.join(' ')), wordsLength);
}

/** The name of a sketch for screen readers: its text is all that can be read out. */
export function sketchName(sketch: Pick<Sketch, 'texts'>): string {
  return `Sketch ${sketchWords(sketch)}`.trim();
}

/** Whether nothing is on a sketch. */
export function isEmptySketch({ strokes, imgs, texts }: Pick<Sketch, 'strokes' | 'imgs' | 'texts'>): boolean {
  return !strokes.length && !imgs?.length && !texts?.length;
}

/**
 * Stored sketches with this one in place of the one with the same id. A new one is added at `place`, by default at the
 * end. The others stay as they are, even those that this version can't read.
 */
export function withSketch(
  stored: readonly StoredSketch[] | undefined = [],
  sketch: StoredSketch,
  place = stored.length,
): StoredSketch[] {
  const isStored = stored.some(({ id }) => id === sketch.id);
  return isStored
    ? stored.map((other) => (other.id === sketch.id ? sketch : other))
    : stored.toSpliced(place, 0, sketch);
}

/** Stored sketches without the one with an id, or undefined when none is left. */
export function withoutSketch(
  stored: readonly StoredSketch[] | undefined = [],
  id: string,
): StoredSketch[] | undefined {
  const left = stored.filter((sketch) => sketch.id !== id);
  return left.length ? left : undefined;
}
