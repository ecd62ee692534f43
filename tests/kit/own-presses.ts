import { beforeEach } from 'vitest';

// Tests press faster than people do. The first press of a test isn't a second one after the last press of the test
// before, nor is it for what was in its place there. Any key and writing tell the application so.
beforeEach(() => {
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Shift' }));
  window.dispatchEvent(new InputEvent('beforeinput'));
});
