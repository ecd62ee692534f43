import { afterAll, vi } from 'vitest';

// Test files run one after the other in the same process, which is much faster than one process for each. What one file
// leaves in a module, in the clock or in a global must not reach the next.
afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.resetModules();
});
