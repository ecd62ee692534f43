import { buildElement } from '#foundation/ui/element.ts';
import { onFieldLeft } from '#foundation/ui/fields.ts';
import { giveFocusBack, noteOpener } from '#foundation/ui/focus.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { inkOnPaper, sketchFont } from '#notes/sketch/paint.ts';
import { newSketchPartId } from '#notes/sketch/sketch-ids.ts';
import type { SketchText } from '#plan/document/sketch-types.ts';
import { boxHolds, textBoxBounds, textLineHeight, wrapText } from '#plan/notes/sketch/bounds.ts';
import { sketchTextsMax, textLengthMax, within } from '#plan/notes/sketch/limits.ts';
import { pageEdge } from '#plan/notes/sketch/pages.ts';
import type { Place } from '#plan/notes/sketch/paths.ts';
import type { SketchDesk } from './sketch-desk.ts';
import type { SketchGesture } from './sketch-gesture.ts';
import { inkOf, toolMemory } from './tool-memory.ts';

/**
 * The minimum width of a field, in multiples of its text size, and the room that is left for the next letter, in
 * pixels.
 */
const leastWidth = 2.4;
const roomToType = 16;
/** The room for a line at the right edge of a page, in multiples of the text size. */
const leastRoom = 6;
/** How much of the room a line fills at most, because the letters of other devices can be wider. */
const fullLine = 0.92;

/** By how much text is higher on a canvas than in a field at the same position, in multiples of its size. */
function liftOfWords(): number {
  const surface = buildElement('canvas').getContext('2d');
  if (!surface) return 0;
  surface.font = `100px ${sketchFont}`;
  surface.textBaseline = 'top';
  const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = surface.measureText('M');
  return ((textLineHeight * 100 - above - below) / 2 + above) / 100;
}

/**
 * Starts using the text tool: closes the open text box, otherwise opens the pressed one or a new one. It opens when the
 * finger is lifted, because a second finger could follow for zooming, and phones only open the keyboard after a press.
 */
export function beginText(desk: SketchDesk, { x, y }: Place): SketchGesture | undefined {
  if (desk.openText) {
    desk.finishText();
    return undefined;
  }
  const texts = desk.sketch.texts ?? [];
  const pressed = texts.findLast((text) => boxHolds(textBoxBounds(text), { x, y }));
  if (!pressed && texts.length >= sketchTextsMax) {
    showPlainToast(`A sketch holds up to ${sketchTextsMax} text boxes`);
    return undefined;
  }
  const size = toolMemory.textSize;
  // The pressed position becomes the middle of the first line, unless this would not be on the paper.
  const lowest = desk.sketch.h - textLineHeight * size;
  const fresh = {
    x: Math.round(Math.min(x, pageEdge(desk.sketch, x) - leastRoom * size)),
    y: Math.round(within({ least: 0, most: lowest }, y - size / 2)),
    size,
    c: inkOf('pen'),
    v: '',
  };
  return {
    move() {},
    end: () => openTextField(desk, pressed?.id, pressed ?? fresh),
    abandon() {},
  };
}

/**
 * Opens a new text box in the middle of the view, below the text that is there. For a person who types with the text
 * tool selected, without a pointer.
 */
export function beginTextByKey(desk: SketchDesk): void {
  const place = desk.view.centre;
  const boxes = (desk.sketch.texts ?? []).map(textBoxBounds);
  const boxAt = () => boxes.find((box) => boxHolds(box, place));
  for (let box = boxAt(); box; box = boxAt()) place.y = box.y + box.h + toolMemory.textSize;
  beginText(desk, place)?.end();
}

function openTextField(desk: SketchDesk, id: string | undefined, text: Omit<SketchText, 'id'>): void {
  const { overlay } = desk.sheet;
  const opener = noteOpener();
  const field = buildElement('textarea', {
    class: 'sk-text',
    rows: 1,
    maxLength: textLengthMax,
    spellcheck: true,
    'aria-label': 'Text',
    value: text.v,
    style: { color: inkOnPaper(text.c, desk.sketch.paper), fontFamily: sketchFont },
  });
  const newId = id ?? newSketchPartId('skt');
  const lift = liftOfWords();
  const room = fullLine * Math.max(leastRoom * text.size, pageEdge(desk.sketch, text.x) - text.x);
  // What is typed past the edge of the page goes on below, because nothing is shown beside the paper.
  const wrapped = (v: string) => wrapText({ ...text, v }, room);
  const place = () => {
    const { zoom, x, y } = desk.view;
    const { w } = textBoxBounds({ ...text, v: field.value });
    field.rows = wrapped(field.value).split('\n').length;
    Object.assign(field.style, {
      left: `${x + text.x * zoom}px`,
      top: `${y + (text.y - lift * text.size) * zoom}px`,
      fontSize: `${text.size * zoom}px`,
      width: `${Math.min(Math.max(w, leastWidth * text.size) * zoom + roomToType, room * zoom)}px`,
    });
  };
  const finish = () => {
    if (desk.openText === open) desk.finishText();
  };
  const open = {
    id,
    place,
    written() {
      const typed = field.value.trimEnd();
      if (typed === text.v) return undefined;
      const v = wrapped(typed);
      const texts = desk.sketch.texts ?? [];
      const others = texts.filter((other) => other.id !== id);
      if (!v.trim()) return id === undefined ? undefined : { texts: others };
      return {
        texts: texts.some((other) => other.id === id)
          ? texts.map((other) => (other.id === id ? { ...other, v } : other))
          : [...texts, { ...text, id: newId, v }],
      };
    },
    remove: () => field.remove(),
  };
  field.addEventListener('input', place);
  onFieldLeft(field, finish);
  field.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.key !== 'Escape' || event.isComposing) return;
    finish();
    giveFocusBack(opener);
  });
  desk.openText = open;
  overlay.append(field);
  place();
  desk.redraw();
  field.focus({ preventScroll: true });
}
