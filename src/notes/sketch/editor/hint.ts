import type { SketchDesk } from './sketch-desk.ts';
import { toolMemory } from './tool-memory.ts';

/** A short instruction for the current tool. */
export function hintFor({ tool, selection, isPenErasing, isPenSeen }: SketchDesk): string {
  if (isPenErasing) return 'Pen button held · erasing';
  if (tool === 'img') return 'Press a picture to move it · drag a corner to size it';
  if (tool === 'lasso') {
    return selection
      ? 'Drag to move · a corner to size · press outside to let go'
      : 'Draw around what you want to pick';
  }
  if (tool === 'text') return 'Press where the words go · press words to change them';
  if (toolMemory.isLocked) {
    return isPenSeen ? 'Locked · pen draws · fingers do nothing' : 'Locked · one finger draws';
  }
  return isPenSeen
    ? 'Pen draws · one finger moves · two fingers zoom'
    : 'Two fingers move and zoom · Ctrl + scroll zooms';
}
