import { Trigger } from '#foundation/signals.ts';
import type { ShellCore } from './shell-core.ts';

/** Draws or removes something above or beside the page. */
type LayerDrawer = (shell: ShellCore) => void;

const starters: ((shell: ShellCore) => void)[] = [];

/** Registers a function that gets the shell before the first page is drawn. */
export function whenShellStarts(take: (shell: ShellCore) => void): void {
  starters.push(take);
}

/** Gives the shell to all functions that wait for it. */
export function meetShell(shell: ShellCore): void {
  for (const take of starters) take(shell);
}

const drawers: LayerDrawer[] = [];
const registrations = new Trigger();

/** Registers a function that runs after each redraw, for panels and the like. */
export function registerLayer(draw: LayerDrawer): void {
  drawers.push(draw);
  registrations.note();
}

/** Runs these functions in the order of their registration. */
export function drawLayers(shell: ShellCore): void {
  for (const draw of drawers) draw(shell);
}

/** Keeps the scroll positions of certain parts while a page is redrawn. */
export interface ScrollKeeper<Places = unknown> {
  /** Reads the positions before the page is replaced. */
  read(root: HTMLElement): Places;
  /** Restores the positions. Without any, the page is new, and its parts scroll to where they should begin. */
  place(root: HTMLElement, places: Places | undefined): void;
}

const keepers: ScrollKeeper[] = [];

/** Registers a keeper for one kind of scrolling part. */
export function registerScrollKeeper<Places>(keeper: ScrollKeeper<Places>): void {
  keepers.push(keeper as ScrollKeeper);
}

/**
 * Keeps the scroll positions of elements that stay when the page around them is redrawn. Moving them into the new page
 * would scroll them back to their beginning.
 */
export function keepStandingScrolls(selector: string): void {
  registerScrollKeeper<[element: Element, top: number][]>({
    read: (root) =>
      [...root.querySelectorAll(selector)].flatMap((element) =>
        element.scrollTop > 0 ? [[element, element.scrollTop]] : [],
      ),
    place(_, places = []) {
      for (const [element, top] of places) element.scrollTop = top;
    },
  });
}

/** Reads the scroll positions of a page. Returns a function that restores them after the redraw. */
export function keepScrollPlaces(root: HTMLElement): (next: HTMLElement) => void {
  const places = keepers.map((keeper) => keeper.read(root));
  return (next) => {
    keepers.forEach((keeper, index) => {
      keeper.place(next, places[index]);
    });
  };
}

/** Scrolls the parts of a new page to where they should begin. */
export function placeFirstTime(root: HTMLElement): void {
  for (const keeper of keepers) keeper.place(root, undefined);
}
