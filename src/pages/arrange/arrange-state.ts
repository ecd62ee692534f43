import type { ScreenKind } from '#foundation/basic-types.ts';
import { Signal } from '#foundation/signals.ts';

/** What the editor of a page remembers between redraws. */
export const arrangeState = {
  /** The kind of screen that the page is being arranged for. */
  arrangeScreen: new Signal<ScreenKind>('desktop'),
  /** The text in the search field of the block palette. */
  paletteQuery: '',
};

/** Switches to arranging the page for another kind of screen. The open editing panel closes. */
export function setArrangeScreen(screen: ScreenKind): void {
  arrangeState.arrangeScreen.value = screen;
}
