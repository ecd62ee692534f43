import { afterEach, expect, test, vi } from 'vitest';
import { buildElement } from '#foundation/ui/element.ts';
import { pressKey } from '#kit/screen.ts';
import { bindEnterAction } from './enter-key.ts';

afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

/** A field whose Enter key starts an action. The test decides when the action ends. */
function bound() {
  let end = () => {};
  const action = vi.fn(() => new Promise<void>((resolve) => (end = resolve)));
  const field = buildElement('input');
  document.body.append(field);
  bindEnterAction(field, action, ({ shiftKey }) => !shiftKey);
  field.focus();
  return { action, field, end: () => end() };
}
const turn = () => new Promise((resolve) => setTimeout(resolve));

test('Enter starts the action again only after it has ended', async () => {
  const { action, end } = bound();
  pressKey('Enter', { shiftKey: true });
  expect(action).not.toHaveBeenCalled();
  pressKey('Enter');
  expect(action, 'the action starts before more text can be typed').toHaveBeenCalledOnce();
  pressKey('Enter');
  await turn();
  pressKey('Enter');
  await turn();
  expect(action).toHaveBeenCalledOnce();
  end();
  await turn();
  pressKey('Enter');
  await turn();
  expect(action).toHaveBeenCalledTimes(2);
});

test('Enter is left to an input method, except on touch screens', async () => {
  const { action, field } = bound();
  pressKey('Enter', { isComposing: true });
  await turn();
  expect(action).not.toHaveBeenCalled();

  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
  pressKey('Enter', { isComposing: true });
  await turn();
  expect(action).not.toHaveBeenCalled();
  field.dispatchEvent(new CompositionEvent('compositionend'));
  expect(action).toHaveBeenCalledOnce();
});
