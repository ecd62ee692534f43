import { thisHour, todayKey } from '#foundation/dates.ts';
import { surroundings } from '#foundation/signals.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { drawNow } from '#foundation/ui/redraw.ts';

const longAwayMs = 10 * 60_000;
const tickMs = 60_000;

/** The functions that `redrawOnReturn` needs of a page that was left open. */
export interface LeftOpenPage {
  /** The day of the last redraw. */
  drawnOn(): string;
  /** Whether the page shows anything. A gate counts too. */
  isDrawn(): boolean;
  /** Does regular upkeep. `isNewDay` tells whether a new day has begun. */
  catchUp(isNewDay: boolean): void;
  /** Reloads the page if a redraw fails or shows nothing. */
  reload(): void;
}

/** Redraws a page that was left open: after midnight, if it shows nothing, and after a long absence of the person. */
export function redrawOnReturn(page: LeftOpenPage): void {
  let hiddenSince: number | undefined;
  // A change may have redrawn the page since midnight, so the day of the last redraw doesn't tell.
  let keptUpOn = todayKey();

  const isDue = (isReturn: boolean) => {
    const wasAwayLong = hiddenSince !== undefined && Date.now() - hiddenSince > longAwayMs;
    return page.drawnOn() !== todayKey() || !page.isDrawn() || (isReturn && wasAwayLong);
  };
  const draw = () => {
    hiddenSince = undefined;
    surroundings.note();
    let hasFailed = false;
    const noteFailure = () => {
      hasFailed = true;
    };
    addEventListener('error', noteFailure);
    drawNow();
    removeEventListener('error', noteFailure);
    if (hasFailed || !page.isDrawn()) page.reload();
  };
  const check = (isReturn: boolean) => {
    // Asked for, so that what was drawn in an earlier hour is redrawn.
    thisHour();
    const today = todayKey();
    const isNewDay = today !== keptUpOn;
    keptUpOn = today;
    page.catchUp(isNewDay);
    if (isDue(isReturn)) afterPointerUp(draw);
  };

  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') hiddenSince = Date.now();
    else check(true);
  });
  addEventListener('pageshow', () => check(true));
  addEventListener('focus', () => check(true));
  setInterval(() => {
    if (document.visibilityState === 'visible') check(false);
  }, tickMs);
}
