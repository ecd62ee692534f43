import type { ScreenKind } from '#foundation/basic-types.ts';
import { Remembered } from '#foundation/reads.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';

/** What the editor of a page remembers between redraws. */
export interface ArrangeState {
  /** The kind of screen that the page is being arranged for. */
  readonly arrangeScreen: Remembered<ScreenKind>;
  /**
   * The block whose editing panel is open. A press anywhere closes the panel at once, but a redraw would wait until the
   * press has ended. So whoever changes this, by calling `pickArrangeBlock`, also adds or removes the panel.
   */
  readonly pickedArrangeBlock: string | undefined;
  /** The text in the search field of the block palette. */
  paletteQuery: string;
}

const state = {
  arrangeScreen: new Remembered<ScreenKind>('desktop'),
  pickedArrangeBlock: undefined as string | undefined,
  paletteQuery: '',
};

/** The only instance. */
export const arrangeState: ArrangeState = state;

let releaseBack = () => {};

/** Remembers which block's editing panel is open, or that none is. `close` runs when the person goes back. */
export function pickArrangeBlock(id?: string, close = () => {}): void {
  releaseBack();
  releaseBack = id ? pushOverlayHistory(close) : () => {};
  state.pickedArrangeBlock = id;
}

/** Switches to arranging the page for another kind of screen. */
export function setArrangeScreen(screen: ScreenKind): void {
  arrangeState.arrangeScreen.value = screen;
  pickArrangeBlock();
}
