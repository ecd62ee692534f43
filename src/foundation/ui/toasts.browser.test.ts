import '#foundation/theme.css';
import { expect, test, vi } from 'vitest';
import { textInput } from './fields.ts';
import { showLightToast } from './toasts.ts';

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
