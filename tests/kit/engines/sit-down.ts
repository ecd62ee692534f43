import { inject, onTestFinished } from 'vitest';
import { signedIn } from '../account.ts';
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
export const newAddress = (name: string) => `${name}-${inject('engine')}-${Date.now()}@example.org`;

/** Opens a page for somebody at a new browser of the engine that is tested. They leave with the test. */
export async function sitDown(path: string, { stored, ...options }: Visit = {}): Promise<Person> {
  const person = await Person.sitDown(inject('engine'), inject('address'), options);
  onTestFinished(() => person.leave());
  if (stored) await person.remember(stored);
  await person.open(path);
  return person;
}

/** Opens a page for somebody who has an account already, and an empty plan. */
export async function sitDownSignedIn(path: string, name: string, options: Visit = {}): Promise<Person> {
  return sitDown(path, { stored: await signedIn(newAddress(name)), ...options });
}
