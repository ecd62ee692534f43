import type { ScreenKind } from '#foundation/basic-types.ts';

/** What the editor of a page remembers from one drawing to the next. */
export interface ArrangeState {
  /** The screen that the page is arranged for. */
  arrangeScreen: ScreenKind;
  /** The block whose editing panel is open. */
  pickedArrangeBlock: string | undefined;
  /** What was typed in the search of the palette of blocks. */
  paletteQuery: string;
}

/** The one state of it. */
export const arrangeState: ArrangeState = {
  arrangeScreen: 'desktop',
  pickedArrangeBlock: undefined,
  paletteQuery: '',
};

/** Arranges the page for another screen from the next drawing on. */
export function setArrangeScreen(screen: ScreenKind): void {
  arrangeState.arrangeScreen = screen;
  arrangeState.pickedArrangeBlock = undefined;
}
