import type { ScreenKind } from '#foundation/basic-types.ts';
import { Remembered } from '#foundation/reads.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';

/** What the editor of a page remembers from one drawing to the next. */
export interface ArrangeState {
  /** The screen that the page is arranged for. */
  readonly arrangeScreen: Remembered<ScreenKind>;
  /**
   * The block whose editing panel is open. A press anywhere closes that at once, while a drawing would have to wait until
   * the press has ended: so whoever changes this, by `pickArrangeBlock`, puts the panel there or takes it away.
   */
  readonly pickedArrangeBlock: string | undefined;
  /** What was typed in the search of the palette of blocks. */
  paletteQuery: string;
}

const state = {
  arrangeScreen: new Remembered<ScreenKind>('desktop'),
  pickedArrangeBlock: undefined as string | undefined,
  paletteQuery: '',
};

/** The one state of it. */
export const arrangeState: ArrangeState = state;

let releaseBack = () => {};

/** Notes whose editing panel is open now, with what closes it when the person goes back; or that none is open. */
export function pickArrangeBlock(id?: string, close = () => {}): void {
  releaseBack();
  releaseBack = id ? pushOverlayHistory(close) : () => {};
  state.pickedArrangeBlock = id;
}

/** Arranges the page for another screen. */
export function setArrangeScreen(screen: ScreenKind): void {
  arrangeState.arrangeScreen.value = screen;
  pickArrangeBlock();
}
