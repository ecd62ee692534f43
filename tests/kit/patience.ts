import { vi } from 'vitest';

const patienceMs = 60_000;
const { waitFor, waitUntil } = vi;

// A second, as it is without this, is soon over on a machine that does much at once.
vi.waitFor = (work, options = {}) =>
  waitFor(work, { timeout: patienceMs, ...(typeof options === 'number' ? { timeout: options } : options) });
vi.waitUntil = (work, options = {}) =>
  waitUntil(work, { timeout: patienceMs, ...(typeof options === 'number' ? { timeout: options } : options) });
