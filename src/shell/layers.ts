import { ChangeSignal } from '#foundation/reads.ts';
import type { ShellCore } from './shell-core.ts';

/** Draws what lies over or beside the page, or takes it away. */
type LayerDrawer = (shell: ShellCore) => void;

const starters: ((shell: ShellCore) => void)[] = [];

/** Registers what a room takes from the shell before the first page is drawn, which may need it. */
export function whenShellStarts(take: (shell: ShellCore) => void): void {
  starters.push(take);
}

/** Hands the shell to all who wait for it. */
export function meetShell(shell: ShellCore): void {
  for (const take of starters) take(shell);
}

const drawers: LayerDrawer[] = [];
const registrations = new ChangeSignal();

/** Registers what is drawn after each drawing of a page: panels, layers, docks. */
export function registerLayer(draw: LayerDrawer): void {
  drawers.push(draw);
  registrations.note();
}

/** Draws all layers, in the order in which they were registered. */
export function drawLayers(shell: ShellCore): void {
  for (const draw of drawers) draw(shell);
}

/** Keeps the places to which parts of a page were scrolled while the page is drawn anew. */
export interface ScrollKeeper<Places = unknown> {
  /** Reads the places before the page is replaced. */
  read(root: HTMLElement): Places;
  /** Puts them back; without places the page was not there before, and its parts begin where they should. */
  place(root: HTMLElement, places: Places | undefined): void;
}

const keepers: ScrollKeeper[] = [];

/** Registers who keeps the places of one kind of scrolling part. */
export function registerScrollKeeper<Places>(keeper: ScrollKeeper<Places>): void {
  keepers.push(keeper as ScrollKeeper);
}

/** Reads where the parts of a page stand, and gives what puts them there again in the next drawing of it. */
export function keepScrollPlaces(root: HTMLElement): (next: HTMLElement) => void {
  const places = keepers.map((keeper) => keeper.read(root));
  return (next) => {
    keepers.forEach((keeper, index) => {
      keeper.place(next, places[index]);
    });
  };
}

/** Scrolls the parts of a page that was not there before to where they begin. */
export function placeFirstTime(root: HTMLElement): void {
  for (const keeper of keepers) keeper.place(root, undefined);
}
