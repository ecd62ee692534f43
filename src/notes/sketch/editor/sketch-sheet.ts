import './sketch-editor.css';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';

/** The colour of frames and outlines on the sketch: to be seen on every paper, whatever the theme. */
export const markColour = '#2563eb';

/** The elements of an open editor, from the window down. */
export interface SketchSheet {
  /** Covers the page. */
  back: HTMLElement;
  panel: HTMLElement;
  tools: HTMLElement;
  /** The pages, small. */
  strip: HTMLElement;
  /** Where the sketch lies; it takes every touch itself. */
  stage: HTMLElement;
  /** What is being drawn; it lies over the sketch and has the pointer. */
  live: HTMLCanvasElement;
  /** Frames and text fields, over all of that. */
  overlay: HTMLElement;
  hint: HTMLElement;
}

/** Builds the empty editor. */
export function buildSketchSheet(): SketchSheet {
  const tools = makeDiv('sk-tools');
  const strip = makeDiv('sk-strip');
  strip.role = 'group';
  strip.ariaLabel = 'Pages';
  const live = buildElement('canvas', { class: 'sk-live', 'aria-label': 'Sketch', role: 'img' });
  const overlay = makeDiv('sk-overlay');
  overlay.style.setProperty('--sk-mark', markColour);
  const hint = makeDiv('sk-hint');
  hint.role = 'status';
  const stage = makeDiv('sk-stage', live, overlay, hint);
  const panel = makeDiv('sk-panel', tools, makeDiv('sk-desk', strip, stage));
  panel.role = 'dialog';
  panel.ariaModal = 'true';
  panel.ariaLabel = 'Sketch';
  panel.tabIndex = -1;
  return { back: makeDiv('key-sheet-back sk-back', panel), panel, tools, strip, stage, live, overlay, hint };
}
