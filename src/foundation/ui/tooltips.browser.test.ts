import { beforeAll, beforeEach, expect, test } from 'vitest';
import { growthOf } from '#kit/growth.ts';
import { buildElement } from './element.ts';
import { watchTips } from './tooltips.ts';

beforeAll(watchTips);
beforeEach(() => document.body.replaceChildren());

test.each([
  ['Close', 'Close', ''],
  ['Move Notes up', 'Move up', ''],
  ['Inbox', 'Inbox. Drag to reorder, double-click to rename.', ''],
  ['Delete: Call', 'Delete — Ctrl+Z brings it back', 'Ctrl+Z brings it back'],
  ['Dentist 10 AM', 'Dentist · Family · drag to move, drag the edge to resize', 'Family'],
  ['Call', 'Drag to move, or use the arrow keys', null],
  ['Plan', 'Put the tasks into open spots', null],
])('after the name “%s”, of the tooltip “%s” this is read out: %s', async (name, title, told) => {
  const button = buildElement('button', { title }, name);
  const named = buildElement('button', { title, 'aria-label': name }, '×');
  document.body.append(buildElement('div', null, button, named));
  await expect.poll(() => [button.ariaDescription, named.ariaDescription]).toEqual([told, told]);
});

test('the description follows the tooltip, but never replaces one that was set separately', async () => {
  const fold = buildElement('button', { title: 'Hide it', 'aria-label': 'Hide it' });
  const written = buildElement('button', { title: 'Open', 'aria-description': 'Mon done' }, 'Open');
  document.body.append(fold, written);
  await expect.poll(() => fold.ariaDescription).toBe('');
  fold.title = 'Show it';
  await expect.poll(() => fold.ariaDescription).toBe('Show it');
  expect(written.ariaDescription).toBe('Mon done');
});

test.each([
  ['words', (length: number) => Array.from({ length }, (_, index) => `word${index}`).join(' '), 1_000],
  ['blanks', (length: number) => `a${' '.repeat(length)}b`, 3_000],
])('a name of very many %s does not stop the page', async (_, nameOf, length) => {
  const show = async (name: string) => {
    const button = buildElement('button', { title: `${name} · Open` }, name);
    document.body.replaceChildren(button);
    // The observer is told right after this.
    await Promise.resolve();
    expect(button.ariaDescription).toBe('Open');
  };
  expect(await growthOf(show, nameOf, length)).toBeLessThan(20);
});
