import { cdp } from 'vitest/browser';

// Test files run one after the other in the same browser. Each of them begins on a device that has nothing stored, and
// with the pointer in the corner. Where the last file has left it, it would keep a message open, for example.
localStorage.clear();
await cdp().send('Input.dispatchMouseEvent', { type: 'mouseMoved', x: 0, y: 0 });
