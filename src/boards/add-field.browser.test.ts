import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Signal } from '#foundation/signals.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { button, field } from '#kit/screen.ts';
import { renderAddField } from './add-field.ts';

afterEach(() => document.body.replaceChildren());

test('the typed text is added only once, even if leaving the field also triggers a redraw that was waiting', async () => {
  const elsewhere = new Signal(0);
  const isOpen = new Signal(true);
  const added: string[] = [];
  let text = '';
  const draw = () => {
    if (!isOpen.value) return [new Text('Closed')];
    const line = renderAddField({
      place: 'here',
      placeholder: `New ${elsewhere.value}`,
      text,
      onType: (typed) => (text = typed),
      onFinish(name) {
        isOpen.value = false;
        if (name) added.push(name);
      },
    });
    return [line];
  };
  const other = makeButton('', () => {}, 'Other');
  document.body.append(followedDiv('', draw), other);
  await userEvent.click(field('New 0'));
  await userEvent.keyboard('Left behind');
  await new Promise<void>((done) =>
    setTimeout(() => {
      elsewhere.value = 1;
      done();
    }),
  );
  expect(document.activeElement).toBe(field('New 0'));
  await userEvent.click(other);
  await vi.waitFor(() => expect(added).toEqual(['Left behind']));
  expect([document.activeElement, document.querySelector('input')]).toEqual([other, null]);
});

test('a tap on a button adds the typed text first, and the button stays until it was pressed', async () => {
  const open = new Signal('Goals');
  const added: string[] = [];
  const draw = () => {
    const line = renderAddField({
      place: open.value,
      placeholder: open.value,
      text: '',
      onType: () => {},
      onFinish(name) {
        open.value = '';
        if (name) added.push(name);
      },
    });
    const other = makeButton('', () => (open.value = 'Dreams'), 'Other');
    return open.value ? [line, other] : [other];
  };
  document.body.append(followedDiv('', draw));
  field('Goals').focus();
  document.execCommand('insertText', false, 'Run a marathon');
  const other = button('Other');
  // A touch screen reports the new focus and the click without a pause between them.
  other.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  other.focus();
  await Promise.resolve();
  expect([added, other.isConnected]).toEqual([['Run a marathon'], true]);
  other.dispatchEvent(new MouseEvent('mouseup', { bubbles: true }));
  other.click();
  expect(field('Dreams').value).toBe('');
});
