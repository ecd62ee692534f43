import '#foundation/theme.css';
import { expect, test, vi } from 'vitest';
import { buildElement, makeDiv } from './element.ts';
import { textInput } from './fields.ts';
import { openSheet } from './sheet.ts';
import { actionToast, showLightToast } from './toasts.ts';

test("a toast doesn't cover the field in which somebody writes, whichever was there first", async () => {
  const field = textInput('Next step');
  field.style.cssText = 'position: fixed; bottom: 40px; height: 100px';
  document.body.append(field);
  const isCovered = () => {
    const end = document.querySelector('.toast')?.getBoundingClientRect().bottom ?? 0;
    return end > field.getBoundingClientRect().top;
  };
  showLightToast('Task added');
  expect(isCovered()).toBe(true);
  field.focus();
  await vi.waitFor(() => expect(isCovered()).toBe(false));
  showLightToast('Another task added');
  expect(isCovered()).toBe(false);
  field.remove();
});

test("on a phone, a long toast doesn't cover the button that closes a tall sheet", () => {
  const body = makeDiv('', buildElement('input', { style: { height: '2000px' } }));
  const close = openSheet({ kind: 'a-sheet', head: buildElement('h2', null, 'Fields'), body });
  actionToast('The electricity company needs the meter reading of the last year', 'Drop', () => {});
  const [toast, closeButton] = ['.toast', '.key-sheet-x'].map((name) =>
    document.querySelector(name)?.getBoundingClientRect(),
  );
  expect(toast?.right).toBeLessThan(closeButton?.left ?? 0);
  close();
});
