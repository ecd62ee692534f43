import { reactionMs } from '#foundation/ui/pointer-press.ts';

/** Where the rows of a page were before they moved. */
interface Move {
  at: number;
  leaving: HTMLElement;
  places: { row: HTMLElement; box: DOMRect }[];
}

let moves: Move[] = [];
let press: PointerEvent | undefined;

/**
 * Remembers where the rows of a page are, before one of them leaves and the others close the gap. Whoever ticks one task
 * after the other has then already aimed at the next one, so the press still counts for the row that was there.
 */
export function rememberPlaces(leaving: HTMLElement): void {
  const at = performance.now();
  const rows = [...(leaving.closest('main')?.querySelectorAll<HTMLElement>('.task') ?? [])];
  const places = rows
    .map((row) => ({ row, box: row.getBoundingClientRect() }))
    .filter(({ box }) => box.bottom > 0 && box.top < innerHeight);
  moves = [...moves.filter((move) => move.at > at - reactionMs), { at, leaving, places }];
}

/** The place of a row now, even if it has been redrawn. */
function whereIs(row: HTMLElement): HTMLElement | null {
  const { task = '' } = row.dataset;
  return row.isConnected ? row : document.querySelector(`main .task[data-task="${CSS.escape(task)}"]`);
}

function onClick(event: MouseEvent): void {
  const began = press;
  press = undefined;
  // A click with detail 0 comes from a key or from code, not from this press.
  if (!began || event.detail === 0) return;
  if (!(event.target instanceof Element) || !event.target.closest('main')) return;
  const { clientX: x, clientY: y, timeStamp } = began;
  const move = moves.find(({ at }) => at > timeStamp - reactionMs);
  const place = move?.places.find(
    ({ box }) => x >= box.left && x < box.right && y >= box.top && y < box.bottom,
  );
  // Whoever presses the place of the row that leaves means the one that comes there.
  if (!place || place.row === move?.leaving) return;
  const row = whereIs(place.row);
  if (!row) return;
  const meant = document.elementFromPoint(x, row.getBoundingClientRect().top + y - place.box.top);
  if (meant === event.target) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (meant && row.contains(meant)) meant.dispatchEvent(new MouseEvent('click', event));
}

window.addEventListener(
  'pointerdown',
  (event) => {
    press = event;
  },
  true,
);
window.addEventListener('click', onClick, true);
