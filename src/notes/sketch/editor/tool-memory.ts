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

/** The tools: pen, highlighter, eraser, lasso, text boxes and pictures. */
export type SketchTool = 'pen' | 'hl' | 'erase' | 'lasso' | 'text' | 'img';

/** The tools that draw strokes. */
export type InkTool = Extract<SketchTool, 'pen' | 'hl'>;

/** The tools that have a size. */
export type SizedTool = InkTool | 'erase';

/** The colours that are offered. */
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

/** The styles of the pen. */
export const penStyles = [
  ['pen', 'Pen'],
  ['pencil', 'Pencil'],
  ['fountain', 'Fountain pen'],
  ['marker', 'Marker'],
] as const satisfies readonly (readonly [StrokeTool, string])[];

/** The minimum and maximum size of each tool. */
export const toolSizes: Readonly<Record<SizedTool, { least: number; most: number }>> = {
  pen: { least: 1, most: 30 },
  hl: { least: 8, most: 64 },
  erase: { least: 6, most: 80 },
};

/** Copied parts of a sketch, and the box around them. */
export interface SketchClipboard {
  strokes: readonly SketchStroke[];
  imgs: readonly SketchPicture[];
  texts: readonly SketchText[];
  box: Box;
}

/** The quick colours of a tool, and the index of the selected one. */
interface InkSlots {
  colours: string[];
  chosen: number;
}

/** The person's drawing settings. They are kept from one sketch to the next until the page is reloaded. */
export interface SketchToolMemory {
  tool: SketchTool;
  /** The ink tool that was used last. */
  inkTool: InkTool;
  slots: Readonly<Record<InkTool, InkSlots>>;
  sizes: Record<SizedTool, number>;
  penStyle: (typeof penStyles)[number][0];
  /** Whether the eraser removes only the touched parts, not whole strokes. */
  erasesParts: boolean;
  lassoShape: LassoShape;
  textSize: number;
  showsPages: boolean;
  /** Whether fingers can neither move nor zoom the page. */
  isLocked: boolean;
  /** The page format of new sketches. Without a shape, it depends on the screen. */
  pageShape: PageShape | undefined;
  direction: PageDirection;
  ruling: Ruling;
  paper: Paper;
  clipboard: SketchClipboard | undefined;
}

/** The initial settings. */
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

/** The current settings. */
export const toolMemory = freshToolMemory();

/** The current colour of a tool. */
export function inkOf(tool: InkTool): string {
  const { colours, chosen } = toolMemory.slots[tool];
  return colours[chosen] ?? sketchInks[0].colour;
}
