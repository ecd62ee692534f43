import { beforeEach } from 'vitest';

// Tests press faster than people do. The first press of a test isn't a second one after the last press of the test
// before. Any key in between tells the application so.
beforeEach(() => {
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Shift' }));
});
