import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { buildElement } from '#foundation/ui/element.ts';
import { startShell } from '#kit/started-shell.ts';
import { makeStore } from '#kit/stores.ts';
import { registerPages } from './page-builders.ts';
import { offerNextLine, wordPaceMs } from './typing.ts';

const line = buildElement('input');
const button = buildElement('button', null, 'Add');
registerPages(Object.fromEntries(['today', 'week', 'notes'].map((id) => [id, () => buildElement('h1')])));

test('after something was added, words begin the next line, while a single letter is still a shortcut', async () => {
  const shell = startShell('week', makeStore());
  document.body.append(line, button);
  const pause = () => new Promise((done) => setTimeout(done, wordPaceMs + 50));
  const typeNext = async (keys: string) => {
    line.value = '';
    button.focus();
    offerNextLine(() => line.focus());
    await userEvent.keyboard(keys);
    await pause();
    return [line.value, shell.current];
  };
  expect(await typeNext('xylophone')).toEqual(['xylophone', 'week']);
  expect(await typeNext('note to Ann')).toEqual(['note to Ann', 'week']);
  // The focused button doesn't take the space.
  expect(await typeNext('a tent')).toEqual(['a tent', 'week']);
  expect(await typeNext('n{Backspace}')).toEqual(['', 'week']);
  expect(await typeNext('{Escape}x')).toEqual(['', 'week']);
  expect(await typeNext('d')).toEqual(['', 'today']);
  expect(await typeNext('two eggs')).toEqual(['two eggs', 'today']);
  expect(await typeNext('nExt')).toEqual(['', 'notes']);
  expect(await typeNext('d')).toEqual(['', 'today']);
  // Whoever knows the shortcuts can still go on typing.
  expect(await typeNext('note to Ann')).toEqual(['note to Ann', 'today']);
});

test('words that follow a finished text change no page, while a single letter is still a shortcut', async () => {
  const shell = startShell('week', makeStore());
  document.body.append(line, button);
  const pause = () => new Promise((done) => setTimeout(done, wordPaceMs + 50));
  line.focus();
  await userEvent.keyboard('Trips{Enter}');
  button.focus();
  await userEvent.keyboard('packing list for Dad');
  await pause();
  expect(shell.current).toBe('week');
  await userEvent.keyboard('n');
  await pause();
  expect(shell.current).toBe('notes');
});
