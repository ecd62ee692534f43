import { dayToBeltPosition } from '#plan/planning/belt/belt-days.ts';
import type { BeltDrop } from '#plan/planning/belt/belt-drops.ts';
import type { BeltImpact } from '#plan/planning/belt/belt-settings.ts';
import type { BeltLook, DrawnBlock } from './belt-block.ts';
import { dropWords } from './belt-drag.ts';
import type { BeltStage } from './belt-stage.ts';

/** The days from today at which a block stops when it is moved by keys. The last one stands for everything later. */
const farthest = 120;
const daysOnTheWay = [0, 1, 2, 3, 4, 5, 6, 7, 10, 14, 21, 30, 45, 60, 90, farthest];

/** A stop along the belt: a number of days from today, null for no date, or one of the crates at the ends. */
type Stop = number | null | 'someday' | 'done';

const arrows = ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown'];

/**
 * The direction of an arrow key on the belt: along it towards today (1) or away (-1), or across it to the front (1) or
 * the back (-1).
 */
function stepOf(key: string, isUpright: boolean): { along: number; across: number } | undefined {
  const at = arrows.indexOf(key);
  if (at < 0) return undefined;
  const step = at % 2 ? 1 : -1;
  // On an upright belt, the rows run from right to left.
  if (isUpright) return at < 2 ? { along: 0, across: -step } : { along: step, across: 0 };
  return at < 2 ? { along: step, across: 0 } : { along: 0, across: step };
}

/** A block that is being moved by keys. */
class KeyCarry {
  readonly block: DrawnBlock;
  readonly #stage: BeltStage;
  readonly #look: BeltLook;
  readonly #stops: readonly Stop[];
  readonly #rows: readonly BeltImpact[];
  #stop: number;
  #row: number;

  constructor(stage: BeltStage, block: DrawnBlock, rows: readonly BeltImpact[], look: BeltLook) {
    const { days, row } = block.item;
    // An overdue task starts at today, and all tasks beyond the last stop start there.
    const own = days === null ? null : Math.min(farthest, Math.max(0, days));
    const ahead = [...new Set([...daysOnTheWay, own ?? 0])].sort((a, b) => b - a);
    this.#stage = stage;
    this.block = block;
    this.#look = look;
    this.#rows = rows;
    this.#stops = ['someday', null, ...ahead, 'done'];
    this.#stop = this.#stops.indexOf(own);
    this.#row = rows.indexOf(row.impact);
    block.element.classList.add('is-dragging', 'is-by-key');
  }

  get drop(): BeltDrop {
    const stop = this.#stops[this.#stop] ?? null;
    if (typeof stop === 'string') return { to: stop };
    const { days, row } = this.block.item;
    return {
      to: 'belt',
      place: dayToBeltPosition(stop),
      impact: this.#rows[this.#row] ?? row.impact,
      from: dayToBeltPosition(days),
    };
  }

  move({ along, across }: { along: number; across: number }): void {
    const within = (at: number, count: number) => Math.min(count - 1, Math.max(0, at));
    this.#stop = within(this.#stop + along, this.#stops.length);
    this.#row = within(this.#row + across, this.#rows.length);
    this.#show();
  }

  #show(): void {
    const { drop, block } = this;
    const { element, foot, placed } = block;
    const to = this.#stage.middleOf(drop, placed) ?? foot;
    element.style.translate = this.#stage.space.shift([to[0] - foot[0], to[1] - foot[1]]);
    this.#stage.showTarget(drop, placed);
    this.#stage.say(dropWords(block, drop, this.#look), to);
  }

  end(): void {
    this.block.element.classList.remove('is-dragging', 'is-by-key');
    this.block.element.style.translate = '';
    this.#stage.clear();
  }
}

/**
 * The block to which an arrow key moves the focus: the nearest one in that direction. Sideways distance counts more.
 */
function nextBlock(
  from: DrawnBlock,
  blocks: readonly DrawnBlock[],
  stage: BeltStage,
  step: { along: number; across: number },
): DrawnBlock | undefined {
  const place = ({ foot }: DrawnBlock) => stage.space.surfaceAt(foot);
  const own = place(from);
  const ways = blocks.flatMap((block) => {
    const { u, v } = place(block);
    const [du, dv] = [u - own.u, v - own.v];
    const ahead = step.along ? du * step.along : dv * step.across;
    const aside = Math.abs(step.along ? dv : du);
    return ahead > 0.05 ? [{ block, cost: ahead + aside * (step.along ? 6 : 1.5) }] : [];
  });
  return ways.sort((a, b) => a.cost - b.cost)[0]?.block;
}

/** What the person can do with a block. */
export interface BeltBlockActions {
  readonly press: (block: DrawnBlock) => void;
  readonly open: (block: DrawnBlock) => void;
  readonly drop: (block: DrawnBlock, drop: BeltDrop) => void;
}

/**
 * Makes the blocks usable by keyboard: the arrow keys move the focus from block to block. With Alt, they move the block
 * itself, which is dropped when Alt is released.
 */
export function bindBlockKeys(
  stage: BeltStage,
  blocks: readonly DrawnBlock[],
  rows: readonly BeltImpact[],
  look: BeltLook,
  act: BeltBlockActions,
): void {
  let carry: KeyCarry | undefined;
  const blockOf = (target: EventTarget | null) => blocks.find(({ control }) => control === target);
  const letGo = (isDone: boolean) => {
    const held = carry;
    carry = undefined;
    held?.end();
    if (held && isDone) act.drop(held.block, held.drop);
  };

  /** Handles a key on a block. Returns whether the key has a meaning there. */
  const onKey = (block: DrawnBlock, { key, altKey }: KeyboardEvent): boolean => {
    const step = stepOf(key, stage.space.isUpright);
    if (step && altKey) {
      carry ??= new KeyCarry(stage, block, rows, look);
      carry.move(step);
    } else if (step) nextBlock(block, blocks, stage, step)?.control.focus();
    else if (key === 'Enter') act.open(block);
    else if (key === ' ') act.press(block);
    else if (key === 'Delete' || key === 'Backspace') act.drop(block, { to: 'trash' });
    else if (key === 'Escape' && carry) letGo(false);
    else return false;
    return true;
  };

  stage.element.addEventListener('keydown', (event) => {
    const block = blockOf(event.target);
    if (!block || event.ctrlKey || event.metaKey || !onKey(block, event)) return;
    event.preventDefault();
    event.stopPropagation();
  });
  stage.element.addEventListener('keyup', ({ key }) => {
    if (key === 'Alt') letGo(true);
  });
  stage.element.addEventListener('focusout', () => letGo(false));

  // All blocks are one tab stop. The arrow keys lead to the others.
  const first = blocks.find(({ item }) => item.days !== null && item.days <= 0) ?? blocks.at(-1);
  if (first) first.control.tabIndex = 0;
  let stop = first;
  stage.element.addEventListener('focusin', ({ target }) => {
    const block = blockOf(target);
    if (!block || block === stop) return;
    if (stop) stop.control.tabIndex = -1;
    block.control.tabIndex = 0;
    stop = block;
  });
}
