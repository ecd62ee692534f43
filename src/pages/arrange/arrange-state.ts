import type { ScreenKind } from '#foundation/basic-types.ts';
import { Remembered } from '#foundation/reads.ts';

/** What the editor of a page remembers from one drawing to the next. */
export interface ArrangeState {
  /** The screen that the page is arranged for. */
  readonly arrangeScreen: Remembered<ScreenKind>;
  /**
   * The block whose editing panel is open. A press anywhere closes that at once, while a drawing would have to wait until
   * the press has ended: so whoever changes this puts the panel there or takes it away.
   */
  pickedArrangeBlock: string | undefined;
  /** What was typed in the search of the palette of blocks. */
  paletteQuery: string;
}

/** The one state of it. */
export const arrangeState: ArrangeState = {
  arrangeScreen: new Remembered<ScreenKind>('desktop'),
  pickedArrangeBlock: undefined,
  paletteQuery: '',
};

/** Arranges the page for another screen. */
export function setArrangeScreen(screen: ScreenKind): void {
  arrangeState.arrangeScreen.value = screen;
  arrangeState.pickedArrangeBlock = undefined;
}
