import { afterAll, vi } from 'vitest';

// Test files run one after the other in a process, which is far quicker than a process for each.
// What one has left in a module, in the clock or in a global must not reach the next.
afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.resetModules();
});
