import type { TestProject } from 'vitest/node';
import { serveFresh } from '../../scripts/site.ts';

declare module 'vitest' {
  interface ProvidedContext {
    /** Where the built application answers while the journeys run. */
    address: string;
  }
}

/** Serves the built application to all journeys, and takes it down after them. */
export async function setup(project: TestProject): Promise<() => Promise<void>> {
  const site = await serveFresh();
  project.provide('address', site.address);
  return site.close;
}
