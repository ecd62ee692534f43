import { expect, test } from 'vitest';
import { buildElement, makeButton, makeDiv, makeSlimAdd, setChildren } from './element.ts';

test('attributes are set as property, attribute, class, data, style or listener', () => {
  let pressed = 0;
  const box = buildElement('input', {
    class: 'tick',
    type: 'checkbox',
    checked: true,
    disabled: false,
    'aria-label': 'Done',
    list: 'choices',
    dataset: { id: 't-1', gone: undefined },
    style: { '--hue': 190, width: undefined, height: '20px' },
    onClick: () => pressed++,
  });
  box.click();
  expect(pressed).toBe(1);
  expect(box.outerHTML).toBe(
    '<input tabindex="0" class="tick" type="checkbox" aria-label="Done" list="choices" data-id="t-1" style="--hue: 190; height: 20px;">',
  );
  expect(buildElement('input', { type: 'checkbox', checked: true }).checked).toBe(true);
  expect(buildElement('div', { hidden: true }).hidden).toBe(true);
  expect(buildElement('input', { spellcheck: 'false' }).spellcheck).toBe(false);
  expect(buildElement('img', { alt: '' }).hasAttribute('alt')).toBe(true);
});

test('children are flattened in order, and text never becomes markup', () => {
  const box = makeDiv('', ['a', [null, 'b']], false, 0, '<b>');
  expect(box.textContent).toBe('ab0<b>');
  expect(box.childElementCount).toBe(0);
  expect(box.hasAttribute('class')).toBe(false);
  setChildren(box, makeButton('x', null, 'Go'));
  expect(box.innerHTML).toBe('<button tabindex="0" class="x" type="button">Go</button>');
});

test('clearing an element works even if a field in it removes itself when it loses the focus', () => {
  const field = buildElement('input');
  const box = makeDiv('', field, 'rest');
  document.body.append(box);
  field.addEventListener('blur', () => field.remove());
  field.focus();
  setChildren(box, 'new');
  expect(box.textContent).toBe('new');
  box.remove();
});

test('the slim add button has its label only as accessible name and tooltip', () => {
  const button = makeButton('row-add', null, 'Add a task');
  button.title = 'Add';
  makeSlimAdd(button, 'Add a task');
  expect([button.textContent, button.title, button.ariaLabel, button.dataset.tip]).toEqual([
    '+',
    '',
    'Add a task',
    'Add a task',
  ]);
});
