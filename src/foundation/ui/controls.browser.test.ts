import '#foundation/theme.css';
import './double-click.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { buildCheckList, buildSwitchSelect } from './choices.ts';
import { huePicker, nearestPaletteHue } from './colours.ts';
import { confirmButton } from './confirm-button.ts';
import { buildElement, makeDiv, setChildren } from './element.ts';
import { endLeftEditing, renameableLabel, showFieldError, textInput } from './fields.ts';
import { enhanceSelect, isSegmentable, watchSelects } from './select-buttons.ts';
import { armedConfirms } from './timings.ts';

const host = makeDiv('');
beforeEach(() => document.body.append(host));
afterEach(() => {
  vi.useRealTimers();
  setChildren(host);
  host.style.textAlign = host.style.width = '';
  armedConfirms.clear();
});

const menu = (...entries: [value: string, text: string][]) =>
  buildElement(
    'select',
    { 'aria-label': 'Sort' },
    entries.map(([value, text]) => buildElement('option', { value }, text)),
  );
const pressed = () => [...host.querySelectorAll('[aria-pressed="true"]')].map((button) => button.textContent);
const press = (text: string) =>
  [...host.querySelectorAll('button')].find((button) => button.textContent === text)?.click();

test('a short menu becomes buttons, and pressing them triggers the handlers of the menu', () => {
  const select = menu(['a', 'Day'], ['b', ' Week ']);
  const heard: string[] = [];
  select.addEventListener('input', () => heard.push(`input ${select.value}`));
  select.addEventListener('change', () => heard.push(`change ${select.value}`));
  setChildren(host, select);
  enhanceSelect(select);
  enhanceSelect(select);
  expect(host.querySelectorAll('[role="group"][aria-label="Sort"]')).toHaveLength(1);
  press('Week');
  press('Week');
  expect([heard, pressed()]).toEqual([['input b', 'change b'], ['Week']]);
  select.value = 'a';
  expect(pressed()).toEqual(['Day']);
});

test('the buttons of a menu are disabled and hidden with it, and survive a redraw', async () => {
  const select = menu(['a', 'Day'], ['b', 'Week']);
  watchSelects();
  setChildren(host, makeDiv('', select));
  await vi.waitFor(() => expect(host.querySelector('.seg-toggle')).not.toBeNull());
  select.disabled = true;
  select.style.display = 'none';
  await vi.waitFor(() => {
    expect(host.querySelectorAll('.seg-b:disabled')).toHaveLength(2);
    expect(host.querySelector<HTMLElement>('.seg-toggle')?.hidden).toBe(true);
  });
  setChildren(host, select);
  await vi.waitFor(() => expect(select.nextElementSibling?.className).toBe('seg-toggle'));
});

test.each([
  [true, 'two entries, one without a value', menu(['', 'None'], ['a', 'Day'])],
  [false, 'three entries, one without a value', menu(['', 'None'], ['a', 'Day'], ['b', 'Week'])],
  [true, '44 characters', menu(['a', 'x'.repeat(20)], ['b', 'x'.repeat(24)])],
  [false, '45 characters', menu(['a', 'x'.repeat(20)], ['b', 'x'.repeat(25)])],
  [false, 'four entries', menu(['a', 'A'], ['b', 'B'], ['c', 'C'], ['d', 'D'])],
  [false, 'one entry', menu(['a', 'A'])],
  [
    false,
    'a menu that asks to stay',
    buildElement('select', { 'data-keep-select': '' }, [...menu(['a', 'A'], ['b', 'B']).children]),
  ],
])('becomes buttons: %s for %s', (expected, _what, select) => {
  expect(isSegmentable(select)).toBe(expected);
});

test('a switch reports only a change of sides, and shows on the chosen side that the change is in progress', () => {
  const flip = vi.fn();
  const select = buildSwitchSelect({ label: 'Sync', on: true, busyWord: 'Syncing…', flip });
  expect([...select.options].map((entry) => entry.text)).toEqual(['Syncing…', 'No']);
  select.dispatchEvent(new Event('change'));
  expect(flip).not.toHaveBeenCalled();
  select.value = 'off';
  select.dispatchEvent(new Event('change'));
  expect(flip).toHaveBeenCalledOnce();
});

test('a check list reports the selected options in the order in which they are shown', () => {
  const onChange = vi.fn();
  const choices = ['a', 'b', 'c'].map((id) => ({ id, label: id }));
  setChildren(host, buildCheckList('Letters', choices, ['gone', 'c'], onChange));
  press('b');
  press('c');
  expect(onChange.mock.calls).toEqual([[['b', 'c']], [['b']]]);
});

test('a hue is shown as the nearest colour of the palette, and reported as a number', () => {
  expect([200, 355, 0, 229].map(nearestPaletteHue)).toEqual([190, 10, 10, 215]);
  const onPick = vi.fn();
  setChildren(host, huePicker({ value: 200, onPick, inherit: 'As the list' }));
  expect(host.querySelector('.on')?.getAttribute('aria-label')).toBe('Teal');
  host.querySelector<HTMLElement>('[aria-label="Blue"]')?.click();
  host.querySelector<HTMLElement>('[aria-label="As the list"]')?.click();
  expect(onPick.mock.calls).toEqual([[215], [null]]);
});

test('an error is shown once below its field, until the person types', async () => {
  const input = textInput('Name', 'Home');
  setChildren(host, input, 'after');
  showFieldError(input, 'Taken');
  showFieldError(input, 'Still taken');
  expect(host.querySelectorAll('[role="alert"]')).toHaveLength(1);
  expect([host.textContent, input.ariaInvalid]).toEqual(['Still takenafter', 'true']);
  await userEvent.keyboard('x');
  expect([host.textContent, input.ariaInvalid, input.value]).toEqual(['after', null, 'x']);
});

test.each([
  ['Enter saves the trimmed name', ' Garden {Enter}', undefined, ['Garden']],
  ['Escape keeps the name', 'Garden{Escape}', undefined, []],
  ['leaving saves', 'Garden{Tab}', undefined, ['Garden']],
  ['an empty name is not saved', '{Backspace}{Enter}', undefined, []],
  ['an empty name is saved if there is a placeholder', '{Backspace}{Enter}', 'Untitled', ['']],
  ['an unchanged name is not saved', '{Enter}', undefined, []],
])('renaming: %s', async (_what, keys, placeholder, saved) => {
  const onSave = vi.fn();
  const onRow = vi.fn();
  const label = renameableLabel('Home', 'name', onSave, placeholder);
  const row = makeDiv('', label, buildElement('button', null, 'next'));
  row.addEventListener('click', onRow);
  row.addEventListener('keydown', (event) => event.key === 'Escape' && onRow());
  setChildren(host, row);
  label.click();
  await userEvent.keyboard(keys);
  expect(onSave.mock.calls.flat()).toEqual(saved);
  expect([label.isConnected, label.textContent]).toEqual([true, 'Home']);
  expect(onRow).not.toHaveBeenCalled();
});

test('what is typed on after Enter doesn’t replace the name', async () => {
  const onSave = vi.fn();
  const label = renameableLabel('Home', '', onSave);
  setChildren(host, label);
  label.click();
  await userEvent.keyboard('{Enter} and garden{Enter}');
  expect(onSave.mock.calls).toEqual([['Homeand garden']]);
});

test('a text of several lines keeps them when it is renamed', async () => {
  const onSave = vi.fn();
  const label = renameableLabel('A marathon\n\nFor my heart', '', onSave);
  setChildren(host, label);
  label.click();
  await userEvent.keyboard('{Enter}');
  expect(onSave).not.toHaveBeenCalled();
  label.click();
  await userEvent.keyboard('{ArrowRight}!{Enter}');
  expect(onSave.mock.calls).toEqual([['A marathon\n\nFor my heart!']]);
});

test('what is below a long name stays where it is while that is renamed, and takes the press that ends it', async () => {
  const [onSave, onPress] = [vi.fn(), vi.fn()];
  const label = renameableLabel('A name that goes on in a second line', '', onSave);
  const below = buildElement('button', { onClick: onPress }, 'Below');
  const place = makeDiv('', makeDiv('', label), below);
  place.style.width = '160px';
  setChildren(host, place);
  const { top } = below.getBoundingClientRect();
  label.click();
  expect(below.getBoundingClientRect().top).toBeCloseTo(top, 0);
  document.execCommand('insertText', false, 'Short\nname');
  await userEvent.click(below);
  expect(onPress).toHaveBeenCalledOnce();
  expect(onSave.mock.calls).toEqual([['Short name']]);
});

test('renaming goes on after the person was in another window, and is saved if the page is hidden meanwhile', async () => {
  const onSave = vi.fn((name: string) =>
    setChildren(
      host,
      renameableLabel(name, '', () => {}),
    ),
  );
  const label = renameableLabel('Home', '', onSave);
  setChildren(host, label);
  label.click();
  await userEvent.keyboard('Gar');
  // The window has lost the focus, but the field keeps it within the page.
  document.activeElement?.dispatchEvent(new FocusEvent('blur'));
  await userEvent.keyboard('den');
  expect(onSave).not.toHaveBeenCalled();
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  endLeftEditing();
  expect(onSave.mock.calls).toEqual([['Garden']]);
  vi.restoreAllMocks();
  expect(host.querySelector('textarea')).toBeNull();
  document.dispatchEvent(new Event('visibilitychange'));
  expect(host.querySelector('textarea')?.value).toBe('Garden');
  expect(document.activeElement).toBe(host.querySelector('textarea'));
});

test('renaming goes on after a tablet was turned, which draws the page anew', async () => {
  let name = 'Home';
  const draw = () =>
    setChildren(
      host,
      renameableLabel(name, '', (typed) => (name = typed)),
    );
  await page.viewport(1180, 820);
  draw();
  host.querySelector('span')?.click();
  await userEvent.keyboard('Gar');
  await page.viewport(820, 1180);
  draw();
  draw();
  await vi.waitFor(() => expect(host.querySelector('textarea')?.value).toBe('Gar'));
  await userEvent.keyboard('den{Enter}');
  expect(name).toBe('Garden');
});

const deleteButton = (onConfirm = vi.fn(), guard?: () => string | undefined) =>
  confirmButton({ label: 'Delete', confirm: 'Delete it', key: 'list-1', onConfirm, ...(guard && { guard }) });

test('a two-step button acts on the second press, and is disarmed by Escape, Keep or a press elsewhere', () => {
  vi.useFakeTimers();
  const onConfirm = vi.fn();
  setChildren(host, deleteButton(onConfirm), buildElement('button', null, 'Other'));
  const ways = [
    () => press('Keep'),
    () => document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })),
    () => press('Other'),
  ];
  for (const giveUp of ways) {
    press('Delete');
    expect(host.textContent).toBe('Delete itKeepOther');
    vi.advanceTimersByTime(1);
    giveUp();
    expect([host.textContent, armedConfirms.size]).toEqual(['DeleteOther', 0]);
  }
  press('Delete');
  press('Delete it');
  expect([onConfirm.mock.calls.length, armedConfirms.size]).toEqual([1, 0]);
});

test('a press below a two-step button reaches what is there, although the button gets smaller', async () => {
  const onPress = vi.fn();
  host.style.width = '90px';
  const other = buildElement('button', { onClick: onPress }, 'Other');
  setChildren(host, makeDiv('', deleteButton()), other);
  const { height } = host.getBoundingClientRect();
  await userEvent.click(host.querySelector('button') ?? host);
  expect(host.getBoundingClientRect().height).toBeGreaterThan(height);
  await userEvent.click(other);
  expect([host.textContent, onPress.mock.calls.length]).toEqual(['DeleteOther', 1]);
});

test.each(['left', 'right'])('a double click at the %s of a two-step button only arms it', async (side) => {
  const onConfirm = vi.fn();
  host.style.textAlign = side;
  setChildren(host, confirmButton({ label: 'Clear', confirm: 'Go', key: side, onConfirm }));
  await userEvent.dblClick(host.querySelector('button') ?? host);
  expect([host.textContent, onConfirm.mock.calls.length]).toEqual(['GoKeep', 0]);
});

test('a press beside an armed button hits what it is on, although that moves when the button is disarmed', async () => {
  const onPress = vi.fn();
  const other = buildElement('button', { onClick: onPress }, 'Other');
  setChildren(host, deleteButton(), other);
  await userEvent.click(host.querySelector('button') ?? host);
  await userEvent.click(other);
  expect([host.textContent, onPress.mock.calls.length]).toEqual(['DeleteOther', 1]);
});

test('a redraw keeps a two-step button armed for a minute from the first press, and arms no other', () => {
  vi.useFakeTimers();
  setChildren(host, deleteButton());
  press('Delete');
  vi.advanceTimersByTime(50_000);
  const other = confirmButton({ label: 'Delete', confirm: 'Delete it', key: 'list-2', onConfirm() {} });
  setChildren(host, deleteButton(), other);
  expect(host.textContent).toBe('Delete itKeepDelete');
  vi.advanceTimersByTime(10_000);
  expect(host.textContent).toBe('DeleteDelete');
  armedConfirms.set('list-1', Date.now() - 61_000);
  setChildren(host, deleteButton());
  expect([host.textContent, armedConfirms.size]).toEqual(['Delete', 0]);
});

test("a guarded button says why the action can't run, and then returns", () => {
  vi.useFakeTimers();
  setChildren(
    host,
    deleteButton(vi.fn(), () => 'The Inbox stays.'),
  );
  press('Delete');
  expect([host.textContent, armedConfirms.size]).toEqual(['The Inbox stays.', 0]);
  vi.advanceTimersByTime(4_500);
  expect(host.textContent).toBe('Delete');
});
