import type { DrawnBlock } from './belt-block.ts';

// The smallest gaps between labels, in pixels. The blocks behind them must stay visible.
const [beside, below] = [14, 9];

interface Place {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** Labels with a higher rank are placed first: pinned tasks, then blocks of many tasks, then nearer ones. */
function rankOf({ item }: DrawnBlock): number {
  const [{ starred }, ...others] = item.tasks;
  return item.place + (others.length > 0 ? 20 : 0) + (starred && others.length === 0 ? 40 : 0);
}

const isNear = (one: Place, other: Place) =>
  one.left < other.right + beside &&
  one.right > other.left - beside &&
  one.top < other.bottom + below &&
  one.bottom > other.top - below;

/** The places of the names of rows and crates, which no label may cover. */
function names(scene: HTMLElement): Place[] {
  const all = (selector: string) => [...scene.querySelectorAll<HTMLElement>(selector)];
  const rows = all('.pb-rowname').map(
    ({ offsetLeft: right, offsetTop: middle, offsetWidth, offsetHeight }) => ({
      left: right - offsetWidth,
      top: middle - offsetHeight / 2,
      right,
      bottom: middle + offsetHeight / 2,
    }),
  );
  const crates = all('.pb-crate').map((crate) => {
    const name = crate.firstElementChild as HTMLElement;
    const [left, top] = [
      crate.offsetLeft + name.offsetLeft - name.offsetWidth / 2,
      crate.offsetTop + name.offsetTop,
    ];
    return { left, top, right: left + name.offsetWidth, bottom: top + name.offsetHeight };
  });
  return [...rows, ...crates];
}

/** Moves all labels into the scene, and hides those that are too close to a more important one. */
function sortOut(scene: HTMLElement, blocks: readonly DrawnBlock[]): void {
  const taken = names(scene);
  const { offsetWidth: room } = scene;
  // The final places of the blocks, even while they are still sliding there.
  const wanted = blocks.map(({ element, label }) => {
    const middle = element.offsetLeft + element.offsetWidth / 2;
    const half = label.offsetWidth / 2;
    const aside = Math.max(half, Math.min(room - half, middle)) - middle;
    const bottom = element.offsetTop;
    const [left, right] = [middle + aside - half, middle + aside + half];
    return { left, right, top: bottom - label.offsetHeight, bottom, aside };
  });
  blocks.forEach(({ element, label }, n) => {
    const place = wanted[n];
    if (!place) return;
    label.style.setProperty('--aside', `${place.aside.toFixed(1)}px`);
    const isCrowded = taken.some((other) => isNear(place, other));
    element.classList.toggle('is-crowded', isCrowded);
    if (!isCrowded) taken.push(place);
  });
}

/** Shows as many labels as the scene has room for. Runs again whenever its size changes. */
export function showLabels(scene: HTMLElement, blocks: readonly DrawnBlock[]): void {
  const labelled = blocks
    .filter(({ element }) => element.matches('.is-labelled'))
    .sort((a, b) => rankOf(b) - rankOf(a));
  // An observer runs after the layout and before painting, when reading sizes is cheap.
  new ResizeObserver(() => sortOut(scene, labelled)).observe(scene);
}
