import { randomUUID } from 'node:crypto';
import { inject, onTestFinished } from 'vitest';
import { signedIn } from '../account.ts';
import { makePlan } from '../plans.ts';
import type { Engine } from './drivers.ts';
import { Person } from './person.ts';

declare module 'vitest' {
  interface ProvidedContext {
    /** The engine in which the tests run. */
    engine: Engine;
  }
}

interface Visit extends NonNullable<Parameters<typeof Person.sitDown>[2]> {
  /** What the device has stored from earlier visits. */
  stored?: Record<string, string>;
}

/** An e-mail address that nobody has used yet. */
export const newAddress = () => `${randomUUID()}@example.org`;

/** What a device has stored of somebody with an account and this plan, who was asked about everything already. */
export async function accountWith(
  plan: Parameters<typeof makePlan>[0] = {},
): Promise<Record<string, string>> {
  const settings = { betaNoticeSeen: true, calendarInviteSeen: true };
  return {
    ...(await signedIn(newAddress())),
    'orvane.remindersOff.v1': 'yes',
    'orvane.data.v1': JSON.stringify(makePlan({ ...plan, settings })),
  };
}

/** Opens a page for somebody at a new browser of the engine that is tested. They leave with the test. */
export async function sitDown(path: string, { stored, ...options }: Visit = {}): Promise<Person> {
  const person = await Person.sitDown(inject('engine'), inject('address'), options);
  onTestFinished(() => person.leave());
  if (stored) await person.remember(stored);
  await person.open(path);
  return person;
}
