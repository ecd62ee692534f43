import { inject, onTestFinished } from 'vitest';
import type { Engine } from './drivers.ts';
import { Person } from './person.ts';

declare module 'vitest' {
  interface ProvidedContext {
    /** The engine in which the tests run. */
    engine: Engine;
  }
}

/** Opens a page for somebody at a new browser of the engine that is tested. They leave with the test. */
export async function sitDown(
  path: string,
  options: Parameters<typeof Person.sitDown>[2] = {},
): Promise<Person> {
  const person = await Person.sitDown(inject('engine'), inject('address'), options);
  onTestFinished(() => person.leave());
  await person.open(path);
  return person;
}
