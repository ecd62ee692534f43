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

/** Lets the device stand in a zone for the rest of a test; for tests in Node. */
export function setDeviceZone(zone: string): void {
  const before = process.env.TZ;
  process.env.TZ = zone;
  onTestFinished(() => {
    if (before === undefined) delete process.env.TZ;
    else process.env.TZ = before;
  });
}
