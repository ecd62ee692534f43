import { onTestFinished, vi } from 'vitest';
import { setClockPrefs, todayKey } from '#foundation/dates.ts';

/** Sets the moment and the time zone for the rest of a test. Timers keep running. */
export function setClock(moment: string, zone = 'UTC'): void {
  const isBeginning = !vi.isFakeTimers();
  vi.useFakeTimers({ now: new Date(moment), toFake: ['Date'] });
  setClockPrefs(zone);
  // Otherwise, this test or the next one would begin with a new day, for which everything is drawn again.
  if (isBeginning) todayKey();
  onTestFinished(() => {
    vi.useRealTimers();
    setClockPrefs();
    todayKey();
  });
}

/** Puts the device into a time zone for the rest of a test, and the plan with it; for tests in Node. */
export function setDeviceZone(zone: string): void {
  const before = process.env.TZ;
  process.env.TZ = zone;
  setClockPrefs(zone);
  onTestFinished(() => {
    setClockPrefs();
    if (before === undefined) delete process.env.TZ;
    else process.env.TZ = before;
  });
}
