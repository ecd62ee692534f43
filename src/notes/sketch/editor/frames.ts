import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { type Box, widened } from '#plan/notes/sketch/bounds.ts';
import { selectionBounds } from '#plan/notes/sketch/lasso.ts';
import { pickedPicture } from './picture-tool.ts';
import type { SketchDesk } from './sketch-desk.ts';

const selectionMargin = 6;

/** Keeps the frame around the selected items in place. */
export function showFrames(desk: SketchDesk): void {
  const frame = makeDiv('sk-frame');
  const handles = ['nw', 'ne', 'sw', 'se'].map((corner) =>
    buildElement('i', { class: `sk-handle is-${corner}` }),
  );
  frame.append(...handles);
  frame.hidden = true;
  desk.sheet.overlay.append(frame);

  const boxNow = (): Box | undefined => {
    const { tool, selection, sketch, view } = desk;
    if (tool === 'img') return pickedPicture(desk);
    const box = tool === 'lasso' && selection ? selectionBounds(sketch, selection) : undefined;
    return box && widened(box, selectionMargin / view.zoom);
  };
  desk.onDraw.add(() => {
    const box = boxNow();
    frame.hidden = !box;
    if (!box) return;
    const { zoom, x, y } = desk.view;
    frame.classList.toggle('is-picture', desk.tool === 'img');
    Object.assign(frame.style, {
      transform: `translate(${x + box.x * zoom}px, ${y + box.y * zoom}px)`,
      width: `${box.w * zoom}px`,
      height: `${box.h * zoom}px`,
    });
  });
}
