import { copySelection, deleteSelection, pasteCopied } from './lasso-tool.ts';
import { deletePicture, pickedPicture } from './picture-tool.ts';
import type { SketchDesk } from './sketch-desk.ts';
import { beginTextByKey } from './text-tool.ts';
import { toolMemory } from './tool-memory.ts';

const closer = 1.25;
const farther = 0.8;

/** The shortcuts with Ctrl or Cmd. */
const commands: Readonly<Record<string, (desk: SketchDesk) => void>> = {
  z: (desk) => desk.undo(),
  y: (desk) => desk.redo(),
  'shift+z': (desk) => desk.redo(),
  '0': (desk) => {
    desk.view.fitPage();
    desk.redraw();
  },
  '=': (desk) => zoom(desk, closer),
  '+': (desk) => zoom(desk, closer),
  '-': (desk) => zoom(desk, farther),
  c: copySelection,
  x: (desk) => {
    copySelection(desk);
    deleteSelection(desk);
  },
  v: pasteCopied,
};

function zoom(desk: SketchDesk, factor: number): void {
  if (toolMemory.isLocked) return;
  const { view } = desk;
  view.zoomAbout(view.width / 2, view.height / 2, factor);
  desk.redraw();
}

function deletePicked(desk: SketchDesk): void {
  if (pickedPicture(desk)) deletePicture(desk);
  else deleteSelection(desk);
}

function actionOf(event: KeyboardEvent, save: () => void): ((desk: SketchDesk) => void) | undefined {
  const { key, ctrlKey, metaKey, shiftKey } = event;
  if (key === 'Escape') return save;
  if (key === 'Delete' || key === 'Backspace') return deletePicked;
  if (!ctrlKey && !metaKey) return undefined;
  const letter = key.toLowerCase();
  return commands[shiftKey && letter === 'z' ? 'shift+z' : letter];
}

/**
 * Handles all keys while the editor is open, so that they don't reach the page behind it. Typing in a text box works as
 * usual.
 */
export function onSketchKey(desk: SketchDesk, event: KeyboardEvent, save: () => void): void {
  if (event.isComposing || event.target instanceof HTMLTextAreaElement) return;
  const { key, ctrlKey, metaKey } = event;
  // Opens a new text box, into which the letter is then typed.
  if (desk.tool === 'text' && /^\S$/u.test(key) && !ctrlKey && !metaKey) beginTextByKey(desk);
  const act = actionOf(event, save);
  if (act) {
    event.preventDefault();
    act(desk);
  }
  event.stopPropagation();
}
