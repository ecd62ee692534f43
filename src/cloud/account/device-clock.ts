import { plural } from '#foundation/text.ts';
import { defaultLifetime, isFresh, nowInSeconds, type Session, storedSession } from './session.ts';

/** In minutes. Nobody notices less. */
const tolerated = 5;

const units = [
  ['year', 525_600],
  ['month', 43_200],
  ['day', 1440],
  ['hour', 60],
  ['minute', 1],
] as const;

/** How far the clock of this device is off, such as "a year ahead", if that is more than five minutes. */
export function clockOff(): string | undefined {
  const ahead = Math.round((storedSession()?.clockAhead ?? 0) / 60);
  const minutes = Math.abs(ahead);
  const unit = minutes > tolerated && units.find(([, length]) => length <= minutes);
  if (!unit) return undefined;
  const [name, length] = unit;
  const count = Math.floor(minutes / length);
  const one = name === 'hour' ? 'an hour' : `a ${name}`;
  return `${count === 1 ? one : plural(count, name)} ${ahead > 0 ? 'ahead' : 'behind'}`;
}

/** Whether the account has told that the clock is right. That holds for as long as the session that it came with. */
export function isClockRight(): boolean {
  const session = storedSession();
  return !session || (session.clockAhead !== undefined && isFresh(session) && !clockOff());
}

/** When the page was opened, as the clock has it. That only changes when the clock is set. */
const pageBegan = () => Date.now() - performance.now();

/** Notices when somebody sets the clock of this device. */
export class ClockWatch {
  #pageBegan = pageBegan();

  /** Whether the clock was set since the last call, or set back since a session began, while no page was open. */
  wasSet({ expiresAt }: Session): boolean {
    const before = this.#pageBegan;
    this.#pageBegan = pageBegan();
    return Math.abs(this.#pageBegan - before) > 60_000 || expiresAt > nowInSeconds() + defaultLifetime;
  }
}
