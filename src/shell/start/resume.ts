import { todayKey } from '#foundation/dates.ts';
import { drawBetweenTexts } from '#shell/typing.ts';

const longAwayMs = 10 * 60_000;
const tickMs = 60_000;

/** What is drawn again when the person comes back to a page that was left open. */
export interface LeftOpenPage {
  /** The day of the last drawing. */
  drawnOn(): string;
  /** Whether there is a page to see; a gate counts as one. */
  isDrawn(): boolean;
  /** Keeps up what goes on by itself; told when a new day has begun. */
  catchUp(isNewDay: boolean): void;
  draw(): void;
  /** Begins anew when a drawing comes to nothing. */
  reload(): void;
}

/**
 * Draws a page that was left open again: on the first look after midnight, when nothing is to be seen, and when the
 * person was away for long. Text being typed is left alone until it is done.
 */
export function redrawOnReturn(page: LeftOpenPage): void {
  let hiddenSince: number | undefined;

  const isDue = (isReturn: boolean) => {
    const wasAwayLong = hiddenSince !== undefined && Date.now() - hiddenSince > longAwayMs;
    return page.drawnOn() !== todayKey() || !page.isDrawn() || (isReturn && wasAwayLong);
  };
  const draw = drawBetweenTexts(() => {
    hiddenSince = undefined;
    try {
      page.draw();
    } catch {
      page.reload();
      return;
    }
    if (!page.isDrawn()) page.reload();
  });
  const check = (isReturn: boolean) => {
    page.catchUp(page.drawnOn() !== todayKey());
    if (isDue(isReturn)) draw();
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
