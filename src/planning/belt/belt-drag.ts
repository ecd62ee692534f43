import { followPointer } from '#calendar/grid/follow-pointer.ts';
import { beltPositionToDays } from '#plan/planning/belt/belt-days.ts';
import { type BeltDrop, keepsBeltDate } from '#plan/planning/belt/belt-drops.ts';
import { type BeltItem, beltBlockLength } from '#plan/planning/belt/belt-layout.ts';
import { type BeltLook, type DrawnBlock, standingWords } from './belt-block.ts';
import type { BeltPoint } from './belt-space.ts';
import type { BeltStage, WindowPlace } from './belt-stage.ts';

const dragPx = 5;
/** How far a block is lifted while it is dragged, in units of the drawing. */
const lift = 10;
const liftMs = 12;

const wordsOfPlaces = {
  someday: 'Into the Someday crate',
  done: 'Mark done',
  trash: 'Delete (to the Trash)',
} as const;

/** Describes what happens if a block is dropped at a place. */
export function dropWords(
  { item }: Pick<DrawnBlock, 'item'>,
  drop: BeltDrop | undefined,
  look: BeltLook,
): string {
  const count = item.tasks.length;
  const words = () => {
    if (!drop) return 'Back where it was';
    if (drop.to !== 'belt') return wordsOfPlaces[drop.to];
    const read = beltPositionToDays(drop.place);
    // An overdue task that is dropped at today stays overdue.
    const isStillLate = read === 0 && item.days !== null && item.days < 0;
    const days = keepsBeltDate(drop) || isStillLate ? item.days : read;
    return standingWords({ days, impact: drop.impact }, look);
  };
  return count > 1 ? `${count} tasks: ${words()}` : words();
}

/**
 * The drop of a block on a belt. No hand moves it exactly across, so in another row it keeps its date until it was moved
 * along by its own length.
 */
function dropOnBelt({ place, row }: BeltItem, target: BeltDrop & { to: 'belt' }): BeltDrop {
  const from = place + beltBlockLength / 2;
  const isAcross = target.impact !== row.impact && Math.abs(target.place - from) < beltBlockLength;
  return { ...target, from, ...(isAcross && { place: from }) };
}

/** Makes a block draggable by mouse, pen or finger. A press without dragging calls `press`. */
export function bindBlockDrag(
  stage: BeltStage,
  block: DrawnBlock,
  look: BeltLook,
  act: { readonly press: () => void; readonly drop: (drop: BeltDrop) => void },
): void {
  const { element, control, foot, item, placed } = block;
  let isCarried = false;

  control.addEventListener('pointerdown', (press) => {
    if (press.button !== 0 || !press.isPrimary) return;
    isCarried = false;
    const from = stage.pointAt(press);
    let drop: BeltDrop | undefined;

    const carry = (at: WindowPlace) => {
      const to = stage.pointAt(at);
      const way: BeltPoint = [to[0] - from[0], to[1] - from[1] - lift * stage.space.scale];
      // The middle of the block counts, not the pointer. Only the wastebasket goes by the pointer, because it is
      // outside the scene.
      const target: BeltDrop | undefined = stage.isOverBasket(at)
        ? { to: 'trash' }
        : stage.space.dropAt([foot[0] + to[0] - from[0], foot[1] + to[1] - from[1]]);
      drop = target?.to === 'belt' ? dropOnBelt(item, target) : target;
      element.style.translate = stage.space.shift(way);
      stage.feet.set(block.key, [foot[0] + way[0], foot[1] + way[1]]);
      stage.showTarget(drop, placed);
      stage.say(dropWords(block, drop, look), to);
    };

    followPointer(press, {
      begins: (dx, dy) => {
        if (Math.hypot(dx, dy) < dragPx) return false;
        element.classList.add('is-dragging');
        return true;
      },
      onHold: () => {
        element.classList.add('is-dragging');
        navigator.vibrate?.(liftMs);
      },
      onMove: carry,
      onEnd: (isBegun, isDone) => {
        element.classList.remove('is-dragging');
        if (!isBegun) return;
        isCarried = true;
        stage.clear();
        if (isDone && drop) act.drop(drop);
        // If the drop changed nothing, the block isn't redrawn and has to go back to its place.
        element.style.translate = '';
      },
    });
  });
  control.addEventListener('click', () => {
    if (!isCarried) act.press();
    isCarried = false;
  });
}
