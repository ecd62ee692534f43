import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Signal } from '#foundation/signals.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { field } from '#kit/screen.ts';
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
