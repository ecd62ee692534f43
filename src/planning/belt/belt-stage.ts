import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildSvg } from '#foundation/ui/icons.ts';
import { beltPositionToDays, dayToBeltPosition } from '#plan/planning/belt/belt-days.ts';
import { type BeltDrop, keepsBeltDate } from '#plan/planning/belt/belt-drops.ts';
import { beltBlockLength } from '#plan/planning/belt/belt-layout.ts';
import type { DrawnBlock } from './belt-block.ts';
import { slatStep } from './belt-ground.ts';
import { type BeltPoint, type BeltSpace, boundsOf, type PlacedBelt } from './belt-space.ts';
import { drawWastebasket } from './wastebasket.ts';

/** A place in the window, as in pointer events. */
export interface WindowPlace {
  readonly clientX: number;
  readonly clientY: number;
}

const aroundBasketPx = 12;

/**
 * The element that shows the scene. It converts places in the window to points of the scene, and highlights drop
 * targets.
 */
export class BeltStage {
  readonly space: BeltSpace;
  readonly element: HTMLElement;
  readonly basket: HTMLElement;
  blocks: readonly DrawnBlock[] = [];
  /** The last place of each block, by the key of the block. */
  readonly feet = new Map<string, BeltPoint>();
  readonly #landing = makeDiv('pb-landing');
  /** The current drop target as text, to notice when it changes. */
  #target = '';
  /** Covers the blocks during a drag, so that they don't react to the pointer. */
  readonly #shield = makeDiv('pb-shield');
  readonly #words = buildElement('div', { class: 'pb-ghost', role: 'status' });
  readonly #crates: Readonly<Record<'someday' | 'done', HTMLElement>>;

  constructor(
    space: BeltSpace,
    ground: readonly Node[],
    crates: Readonly<Record<'someday' | 'done', HTMLElement>>,
  ) {
    this.space = space;
    this.#crates = crates;
    this.#landing.hidden = true;
    this.#shield.hidden = true;
    this.basket = buildElement(
      'div',
      { class: 'pb-can-wrap', role: 'img', 'aria-label': 'Wastebasket: drop a block here to delete it' },
      drawWastebasket(),
      makeSpan('pb-trash-label', 'Trash'),
    );
    const { left, top, right, bottom } = space.frame;
    const [width, height] = [right - left, bottom - top];
    const drawing = buildSvg('svg', {
      class: 'pb-ground',
      viewBox: [left, top, width, height].map((part) => part.toFixed(1)).join(' '),
      'aria-hidden': true,
    });
    drawing.append(...ground);
    // The distance from one slat to the next, for the animation of the running belt.
    const [across, down] = space.at(slatStep, 0);
    drawing.style.setProperty('--slat', `${across.toFixed(1)}px ${down.toFixed(1)}px`);
    this.element = buildElement(
      'div',
      {
        class: space.isUpright ? 'pb-scene is-upright' : 'pb-scene',
        style: {
          '--scene-w': width.toFixed(1),
          '--scene-h': height.toFixed(1),
          '--scene-least': `${space.belts.length > 1 ? space.leastWidth.toFixed() : 0}px`,
        },
      },
      drawing,
      Object.values(crates),
      this.#landing,
      this.#shield,
      this.basket,
      this.#words,
    );
  }

  get isCarrying(): boolean {
    return !this.#shield.hidden;
  }

  pointAt({ clientX, clientY }: WindowPlace): BeltPoint {
    const { left, top, width } = this.element.getBoundingClientRect();
    const { frame } = this.space;
    const unit = width ? (frame.right - frame.left) / width : 1;
    return [frame.left + (clientX - left) * unit, frame.top + (clientY - top) * unit];
  }

  isOverBasket({ clientX: x, clientY: y }: WindowPlace): boolean {
    const { left, top, right, bottom } = this.basket.getBoundingClientRect();
    const isWithin = (at: number, from: number, to: number) =>
      at >= from - aroundBasketPx && at <= to + aroundBasketPx;
    return isWithin(x, left, right) && isWithin(y, top, bottom);
  }

  /** The target of a drop at a place in the window. */
  dropAt(place: WindowPlace): BeltDrop | undefined {
    return this.isOverBasket(place) ? { to: 'trash' } : this.space.dropAt(this.pointAt(place));
  }

  /** Highlights the target of a drop. `home` is the belt of the dragged block. */
  showTarget(drop: BeltDrop | undefined, home?: PlacedBelt): void {
    const where = drop?.to === 'belt' && [beltPositionToDays(drop.place), drop.impact, keepsBeltDate(drop)];
    const target = JSON.stringify([drop?.to, where]);
    // Most pointer moves stay on the same target.
    if (target === this.#target) return;
    this.#target = target;
    this.#shield.hidden = false;
    this.basket.classList.add('is-armed');
    this.basket.classList.toggle('is-hot', drop?.to === 'trash');
    for (const [name, crate] of Object.entries(this.#crates)) {
      crate.classList.toggle('is-hot', drop?.to === name);
    }
    const ground = drop?.to === 'belt' ? this.#landingOf(drop, home) : undefined;
    this.#landing.hidden = !ground;
    if (!ground) return;
    const bounds = boundsOf(ground);
    const [width, height] = [bounds.right - bounds.left, bounds.bottom - bounds.top];
    const corners = ground.map(
      ([x, y]) => `${((x - bounds.left) / width) * 100}% ${((y - bounds.top) / height) * 100}%`,
    );
    Object.assign(this.#landing.style, this.space.placeIn(bounds), {
      clipPath: `polygon(${corners.join()})`,
    });
  }

  /** The middle of the place where a dropped block would go, or undefined if it isn't in the scene. */
  middleOf(drop: BeltDrop, home: PlacedBelt): BeltPoint | undefined {
    if (drop.to === 'trash') return undefined;
    if (drop.to !== 'belt') {
      const { u, v, z } = this.space.crates[drop.to];
      return this.space.at((u[0] + u[1]) / 2, (v[0] + v[1]) / 2, z[1]);
    }
    const { left, top, right, bottom } = boundsOf(this.#landingOf(drop, home) ?? []);
    return Number.isFinite(left) ? [(left + right) / 2, (top + bottom) / 2] : undefined;
  }

  /** The corners of the place where a dropped block would land, or undefined if no belt shows that row. */
  #landingOf(drop: BeltDrop & { to: 'belt' }, home?: PlacedBelt): readonly BeltPoint[] | undefined {
    const { belts, laneDepth } = this.space;
    const rowOf = ({ belt }: PlacedBelt) => belt.rows.find(({ impact }) => impact === drop.impact);
    const placed = home && rowOf(home) ? home : belts.find(rowOf);
    const row = placed && rowOf(placed);
    if (!row) return undefined;
    const days = beltPositionToDays(drop.place);
    const middle = keepsBeltDate(drop) ? (drop.from ?? drop.place) : dayToBeltPosition(days);
    const [far, near] = [middle - beltBlockLength / 2, middle + beltBlockLength / 2];
    const back = placed.v[0] + (row.firstLane + 0.13) * laneDepth;
    const front = back + (row.lanes - 0.26) * laneDepth;
    const { space } = this;
    return [space.at(far, back), space.at(near, back), space.at(near, front), space.at(far, front)];
  }

  /** Shows a text beside a point of the drawing, which says what a drop there does. */
  say(words: string, [x, y]: BeltPoint): void {
    const { left, top } = this.space.frame;
    this.#words.classList.add('on');
    if (this.#words.textContent !== words) this.#words.textContent = words;
    const [across = '', down = ''] = this.space.shift([x - left, y - top]).split(' ');
    this.#words.style.setProperty('--x', across);
    this.#words.style.setProperty('--y', down);
  }

  /** Highlights the block of a task that is hovered elsewhere on the page, and no other block. */
  markTask(id: string | undefined): void {
    this.#mark('is-hl', id);
  }

  /** Highlights the block of the selected task, and no other block. */
  markSelected(id: string | undefined): void {
    this.#mark('is-selected', id);
  }

  #mark(name: string, id: string | undefined): void {
    for (const { element, item } of this.blocks) {
      const isIt = id !== undefined && item.tasks.some((task) => task.id === id);
      if (isIt !== element.classList.contains(name)) element.classList.toggle(name, isIt);
    }
  }

  /** Highlights the blocks with a deadline. */
  showDeadlines(isOn: boolean): void {
    this.element.classList.toggle('hl-deadlines', isOn);
  }

  /** Removes the highlights and the text of a drag. */
  clear(): void {
    this.#target = '';
    this.#shield.hidden = true;
    this.basket.classList.remove('is-armed');
    this.#words.classList.remove('on');
    this.#landing.hidden = true;
    for (const each of [this.basket, ...Object.values(this.#crates)]) each.classList.remove('is-hot');
  }
}
