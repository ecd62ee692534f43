import { afterPointerUp, endPress } from './pointer-press.ts';

/** How long a hand can still be on its way to what it has seen, in milliseconds. */
const onWayMs = 500;
const rows = 'main [data-record]';

type Places = readonly { record: string | undefined; box: DOMRect }[];

function placesNow(): Places {
  const shown = document.hidden ? [] : document.querySelectorAll<HTMLElement>(rows);
  return Array.from(shown, (row) => ({ record: row.dataset.record, box: row.getBoundingClientRect() }));
}

/** What was where before and after a drawing. */
interface Drawing {
  at: number;
  before: Places;
  after: Places;
}

/** The recent drawings, the oldest first. */
let drawings: Drawing[] = [];
const isRecent = ({ at }: { at: number }) => Math.abs(performance.now() - at) < onWayMs;
const recent = () => drawings.filter(isRecent);
let openedAt = Number.NEGATIVE_INFINITY;

/**
 * Draws changes that the person doesn't expect now, for example after a sync. If this moves another row to where they
 * are about to press, the press does nothing, and drags nothing.
 */
export function drawUnexpected(draw: () => void): void {
  if (isRecent({ at: openedAt })) {
    draw();
    return;
  }
  const before = placesNow();
  draw();
  // The drawing may have opened another page.
  if (isRecent({ at: openedAt })) return;
  drawings = [...recent(), { at: performance.now(), before, after: placesNow() }];
}

/** After a drawing that the person expects, a press is for what is there. */
export function forgetUnexpected(): void {
  drawings = [];
}

/** On a page that has just been opened, a press is for what is there, although its parts are still coming. */
export function expectNewPage(): void {
  drawings = [];
  openedAt = performance.now();
}

/** Keeps the current press from dragging what is under it. */
function dragNothing(): void {
  const isOver = new AbortController();
  const stop = (event: DragEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('dragstart', stop, { capture: true, signal: isOver.signal });
  afterPointerUp(() => isOver.abort());
}

function endLatePress({ target, clientX: x, clientY: y }: PointerEvent): void {
  const isHere = ({ box }: Places[number]) =>
    x >= box.left && x < box.right && y >= box.top && y < box.bottom;
  // What has come to an empty place in a column or card can be meant, and so can what the person has scrolled here.
  const movedAway = ({ before, after }: Drawing) => {
    const was = before.findLast(isHere)?.record;
    return after.some((place) => place.record === was && isHere(place)) ? undefined : was;
  };
  const was = recent().map(movedAway).find(Boolean);
  const row = target instanceof Element && target.closest(rows);
  if (was && row && !row.closest(`[data-record="${CSS.escape(was)}"]`)) {
    endPress();
    dragNothing();
  }
}

if (typeof document !== 'undefined') {
  document.addEventListener('pointerdown', endLatePress, { capture: true, passive: true });
}
