import { beforeEach } from 'vitest';
import { forgetUnexpected } from '#foundation/ui/late-press.ts';
import { drawWhenFree } from '#foundation/ui/redraw.ts';

// What a person does is drawn before they do the next thing. A test sends its events faster than that. So each event is
// followed by a drawing here, and the test sees the screen as a person would.

let depth = 0;

function drawnAfter<Given extends unknown[], Result>(
  act: (this: EventTarget, ...given: Given) => Result,
): (this: EventTarget, ...given: Given) => Result {
  return function (...given) {
    depth += 1;
    try {
      return act.apply(this, given);
    } finally {
      depth -= 1;
      if (depth === 0) drawWhenFree();
    }
  };
}

EventTarget.prototype.dispatchEvent = drawnAfter(EventTarget.prototype.dispatchEvent);
HTMLElement.prototype.click = drawnAfter(HTMLElement.prototype.click);

// No hand is on its way to what the last test has shown.
beforeEach(forgetUnexpected);
