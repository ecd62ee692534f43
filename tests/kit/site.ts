import type { TestProject } from 'vitest/node';
import { serveFresh } from '../../scripts/site.ts';

declare module 'vitest' {
  interface ProvidedContext {
    /** The address of the built application while the journeys run. */
    address: string;
  }
}

/** Serves the built application for all journeys, and stops after them. */
export async function setup(project: TestProject): Promise<() => Promise<void>> {
  const site = await serveFresh();
  project.provide('address', site.address);
  return site.close;
}
