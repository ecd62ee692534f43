import { todayKey } from '#foundation/dates.ts';
import { surroundings } from '#foundation/reads.ts';
import { drawNow } from '#foundation/ui/following.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';

const longAwayMs = 10 * 60_000;
const tickMs = 60_000;

/** A page that was left open, as far as it matters to whoever comes back to it. */
export interface LeftOpenPage {
  /** The day of the last drawing. */
  drawnOn(): string;
  /** Whether there is a page to see; a gate counts as one. */
  isDrawn(): boolean;
  /** Keeps up what goes on by itself; told when a new day has begun. */
  catchUp(isNewDay: boolean): void;
  /** Begins anew when a drawing comes to nothing. */
  reload(): void;
}

/**
 * Draws a page that was left open again: on the first look after midnight, when nothing is to be seen, and when the
 * person was away for long.
 */
export function redrawOnReturn(page: LeftOpenPage): void {
  let hiddenSince: number | undefined;

  const isDue = (isReturn: boolean) => {
    const wasAwayLong = hiddenSince !== undefined && Date.now() - hiddenSince > longAwayMs;
    return page.drawnOn() !== todayKey() || !page.isDrawn() || (isReturn && wasAwayLong);
  };
  const draw = () => {
    hiddenSince = undefined;
    surroundings.note();
    drawNow();
    if (!page.isDrawn()) page.reload();
  };
  const check = (isReturn: boolean) => {
    page.catchUp(page.drawnOn() !== todayKey());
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
