import './sketch-editor.css';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';

/** The colour of frames and outlines on the sketch. It is visible on every paper, and doesn't depend on the theme. */
export const markColour = '#2563eb';

/** The elements of an open editor, from the outside in. */
export interface SketchSheet {
  /** The backdrop, which covers the page. */
  back: HTMLElement;
  panel: HTMLElement;
  tools: HTMLElement;
  /** The small images of the pages. */
  strip: HTMLElement;
  /** The area with the sketch. */
  stage: HTMLElement;
  /** The canvas for the current stroke. It is above the sketch and receives the pointer events. */
  live: HTMLCanvasElement;
  /** Frames and text fields, above everything else. */
  overlay: HTMLElement;
  hint: HTMLElement;
}

/** Creates the elements of an empty editor. */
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
