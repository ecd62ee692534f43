/*
 * Turns pointer events into changes of the site state. A press first looks for a task on the belt,
 * then for a brick, and remembers what it hit. Moves shift the held brick or update the hover, and
 * a release drops the brick or opens the task. Only a press that hits something returns true.
 */
import { dropBrick, heightOf, heldOnSite, widthOf } from './brick-physics.ts';
import { cell } from './site-ground.ts';
import { brickSize, type PlayBrick, type SkylineState, shownBricks } from './site-state.ts';

interface SitePointerActions {
  /** Opens a task that waits on the belt. */
  openTask(id: string): void;
  /** Called when the person starts to drag a brick. From then on, bricks stay where they are put. */
  onDrag(): void;
}

type PointerKind = 'down' | 'move' | 'up' | 'leave';

const isInside = (x: number, y: number, left: number, top: number, width: number, height: number) =>
  x >= left && x <= left + width && y >= top && y <= top + height;

function taskAt({ yardAt, yardItems, queue }: SkylineState, x: number, y: number): string | undefined {
  for (const [id, at] of yardAt) {
    const item = yardItems.get(id);
    // A task whose brick waits for the crane still lies on the belt, but it can't be opened any
    // more.
    if (!item || queue.some(({ brick }) => brick.id === id)) continue;
    const { w, h } = brickSize(item);
    if (isInside(x, y, at.x, at.y, w * cell, h * cell)) return id;
  }
  return undefined;
}

/**
 * Later bricks are drawn on top, so the search from the end finds the visible one.
 */
const brickAt = (state: SkylineState, x: number, y: number): PlayBrick | undefined =>
  shownBricks(state).findLast((brick) => isInside(x, y, brick.x, brick.y, widthOf(brick), heightOf(brick)));

/** Creates the pointer handler of a site: bricks can be dragged, and tasks on the belt can be opened. */
export function sitePointer(
  state: SkylineState,
  { openTask, onDrag }: SitePointerActions,
): (kind: PointerKind, x: number, y: number) => boolean {
  let pressedTask: string | undefined;

  const press = (x: number, y: number) => {
    pressedTask = taskAt(state, x, y);
    if (pressedTask) return true;
    const brick = brickAt(state, x, y);
    if (!brick) return false;
    // The grip is kept: a brick at x 100 pressed at 103 has `ox` 3, so a pointer at 150 asks for x
    // 147.
    state.drag = { id: brick.id, ox: x - brick.x, oy: y - brick.y };
    state.organized = false;
    onDrag();
    return true;
  };
  const move = (x: number, y: number) => {
    const { drag, ground } = state;
    const brick = drag && state.bricks.find(({ id }) => id === drag.id);
    if (!brick || !ground) {
      const task = taskAt(state, x, y);
      state.hover = task ? `y:${task}` : brickAt(state, x, y)?.id;
      return;
    }
    brick.x = heldOnSite(ground, brick, x - drag.ox);
    // y grows downwards, so the smaller value keeps the brick's lower edge on or above the ground.
    brick.y = Math.min(ground.ground - heightOf(brick), y - drag.oy);
    brick.vy = 0;
    brick.fall = false;
  };
  const drop = () => {
    if (state.drag && state.ground) dropBrick(state, state.ground);
  };

  return (kind, x, y) => {
    if (kind === 'down') return press(x, y);
    if (kind === 'move') move(x, y);
    else drop();
    if (kind === 'move') return false;
    // The pressed task is forgotten before anything opens, so a second release without a press
    // opens nothing.
    const task = pressedTask;
    pressedTask = undefined;
    if (kind === 'leave') state.hover = undefined;
    else if (task && task === taskAt(state, x, y)) openTask(task);
    return false;
  };
}
