import type {
  PageShape,
  Paper,
  Ruling,
  SketchPicture,
  SketchStroke,
  SketchText,
  StrokeTool,
} from '#plan/document/sketch-types.ts';
import type { Box } from '#plan/notes/sketch/bounds.ts';
import type { LassoShape } from '#plan/notes/sketch/lasso.ts';
import type { PageDirection } from '#plan/notes/sketch/pages.ts';

/** What is in the hand: pen, highlighter, eraser, lasso, text boxes or pictures. */
export type SketchTool = 'pen' | 'hl' | 'erase' | 'lasso' | 'text' | 'img';

/** The tools that leave ink. */
export type InkTool = Extract<SketchTool, 'pen' | 'hl'>;

/** The tools that have a size. */
export type SizedTool = InkTool | 'erase';

/** The inks that are offered. */
export const sketchInks = [
  { colour: '#1f2328', name: 'Black' },
  { colour: '#2563eb', name: 'Blue' },
  { colour: '#dc2626', name: 'Red' },
  { colour: '#16a34a', name: 'Green' },
  { colour: '#ea580c', name: 'Orange' },
  { colour: '#7c3aed', name: 'Purple' },
  { colour: '#8b5e3c', name: 'Brown' },
  { colour: '#facc15', name: 'Yellow' },
  { colour: '#ffffff', name: 'White' },
] as const;

/** The ways in which the pen writes. */
export const penStyles = [
  ['pen', 'Pen'],
  ['pencil', 'Pencil'],
  ['fountain', 'Fountain pen'],
  ['marker', 'Marker'],
] as const satisfies readonly (readonly [StrokeTool, string])[];

/** The sizes that each tool can have. */
export const toolSizes: Readonly<Record<SizedTool, { least: number; most: number }>> = {
  pen: { least: 1, most: 30 },
  hl: { least: 8, most: 64 },
  erase: { least: 6, most: 80 },
};

/** Parts of a sketch that were copied, and the box around them. */
export interface SketchClipboard {
  strokes: readonly SketchStroke[];
  imgs: readonly SketchPicture[];
  texts: readonly SketchText[];
  box: Box;
}

/** The colours at hand for a tool, and which of them it has. */
interface InkSlots {
  colours: string[];
  chosen: number;
}

/** What somebody has chosen for drawing; it lasts from one sketch to the next until the page is loaded anew. */
export interface SketchToolMemory {
  tool: SketchTool;
  /** The one of the two that was used last. */
  inkTool: InkTool;
  slots: Readonly<Record<InkTool, InkSlots>>;
  sizes: Record<SizedTool, number>;
  penStyle: (typeof penStyles)[number][0];
  /** Takes away only what it touches, not whole lines. */
  erasesParts: boolean;
  lassoShape: LassoShape;
  textSize: number;
  showsPages: boolean;
  /** Fingers neither move nor zoom the page. */
  isLocked: boolean;
  /** The look of new sketches; without a shape the screen decides on it. */
  pageShape: PageShape | undefined;
  direction: PageDirection;
  ruling: Ruling;
  paper: Paper;
  clipboard: SketchClipboard | undefined;
}

/** How it all begins. */
export function freshToolMemory(): SketchToolMemory {
  return {
    tool: 'pen',
    inkTool: 'pen',
    slots: {
      pen: { colours: ['#1f2328', '#2563eb', '#dc2626'], chosen: 0 },
      hl: { colours: ['#facc15', '#16a34a', '#2563eb'], chosen: 0 },
    },
    sizes: { pen: 6, hl: 30, erase: 22 },
    penStyle: 'pen',
    erasesParts: false,
    lassoShape: 'free',
    textSize: 40,
    showsPages: false,
    isLocked: false,
    pageShape: undefined,
    direction: 'down',
    ruling: 'blank',
    paper: 'white',
    clipboard: undefined,
  };
}

/** The one set of these choices. */
export const toolMemory = freshToolMemory();

/** The colour that a tool draws in. */
export function inkOf(tool: InkTool): string {
  const { colours, chosen } = toolMemory.slots[tool];
  return colours[chosen] ?? sketchInks[0].colour;
}
