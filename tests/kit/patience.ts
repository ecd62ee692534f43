import { inject, vi } from 'vitest';

declare module 'vitest' {
  interface ProvidedContext {
    /** How long a test waits for something that should happen. */
    patienceMs: number;
  }
}

const patienceMs = inject('patienceMs');
const { waitFor, waitUntil } = vi;

// Without this, a wait ends after a second, which is not enough on a busy machine.
vi.waitFor = (work, options = {}) =>
  waitFor(work, { timeout: patienceMs, ...(typeof options === 'number' ? { timeout: options } : options) });
vi.waitUntil = (work, options = {}) =>
  waitUntil(work, { timeout: patienceMs, ...(typeof options === 'number' ? { timeout: options } : options) });
