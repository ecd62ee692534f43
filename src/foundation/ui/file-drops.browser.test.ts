import { expect, test } from 'vitest';
import { ignoreStrayFiles } from './file-drops.ts';

test('a file that is dropped where nothing takes it doesn’t open in place of the page', () => {
  ignoreStrayFiles();
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(['x'], 'roof.png'));
  for (const type of ['dragover', 'drop']) {
    const event = new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer });
    document.body.dispatchEvent(event);
    expect(event.defaultPrevented).toBe(true);
  }
});
