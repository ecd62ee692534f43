import { onTestFinished, vi } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';

/** Runs the rest of a test at one moment, in one zone. Timers keep running. */
export function setClock(moment: string, zone = 'UTC'): void {
  vi.useFakeTimers({ now: new Date(moment), toFake: ['Date'] });
  setClockPrefs(zone);
  onTestFinished(() => {
    vi.useRealTimers();
    setClockPrefs();
  });
}
