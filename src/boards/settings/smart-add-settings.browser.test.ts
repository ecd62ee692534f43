import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawNow } from '#foundation/ui/redraw.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeList } from '#kit/plans.ts';
import { button, choose, field, press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderSmartAddSettings } from './smart-add-settings.ts';

afterEach(() => document.body.replaceChildren());

function open(store: PlanStore): void {
  const main = document.createElement('main');
  document.body.append(main);
  showInParts(main, () => renderSmartAddSettings(store));
}

const refusals = () => [...document.querySelectorAll('.keyword-taken')].map(({ textContent }) => textContent);

test('a letter can only stand for one kind, and not be a word of its own', () => {
  const store = makeStore({ settings: { smartAdd: { dates: false } } });
  open(store);
  const type = (kind: string, letter: string) => {
    const input = write(`Letter for ${kind}`, letter);
    input.dispatchEvent(new Event('change'));
    return [refusals()[0], field(`Letter for ${kind}`).value];
  };
  expect(type('Task', 'a')).toEqual(['“A” starts too many sentences. Pick another.', 'T']);
  expect(type('Note', 'e')).toEqual(['“E” is already an event.', 'N']);
  expect(type('Event', '7')).toEqual(['One letter, A to Z.', 'E']);
  expect(type('Event', 'M')).toEqual(['', 'M']);
  expect(store.data.settings.smartAdd).toEqual({
    dates: false,
    letters: { task: 't', event: 'm', note: 'n' },
  });

  choose('Type letters', 'No');
  expect(document.querySelector('.smart-letters')).toBeNull();
  choose('Keep date words in the title', 'Yes');
  expect(store.data.settings.smartAdd).toMatchObject({
    typeLetters: false,
    keepDateWords: true,
    letters: { event: 'm' },
  });
});

test('after a press on a letter, the next key replaces it', async () => {
  const store = makeStore();
  open(store);
  await userEvent.click(field('Letter for Task'));
  await userEvent.keyboard('x{Tab}');
  expect(store.data.settings.smartAdd?.letters).toMatchObject({ task: 'x' });
});

test('a keyword belongs to one list, and can be reused if that list was deleted', () => {
  const [home, work, old] = [
    makeList('Home'),
    makeList('Work'),
    makeList('Old', { archivedAt: '2026-01-01T00:00:00Z' }),
  ];
  const store = makeStore({
    lists: [home, work, old],
    settings: {
      smartKeywords: [
        { word: 'paint', kind: 'list', id: old.id },
        { word: 'boss', kind: 'list', id: work.id },
      ],
    },
  });
  open(store);
  expect(document.body.textContent).toContain('paint→A list that’s gone');
  choose('List', 'Home');
  write('Keyword', 'Boss');
  pressKey('Enter');
  expect(refusals().at(-1)).toBe('“Boss” already files to Work.');
  // The unfinished keyword stays when another setting is changed.
  choose('File by keywords', 'No');
  expect([field('Keyword').value, field('List').value]).toEqual(['Boss', `list:${home.id}`]);
  write('Keyword', 'paint');
  press('Add');
  expect(document.body.textContent).toContain('paint→Home');
  press('Remove boss');
  expect(store.smartKeywords).toEqual([{ word: 'paint', kind: 'list', id: home.id }]);
});

test('the next keyword is added by a press at the same place', () => {
  const store = makeStore({ lists: [makeList('Home')] });
  open(store);
  const { x, y } = button('Add').getBoundingClientRect();
  for (const word of ['paint', 'roof']) {
    write('Keyword', word);
    (document.elementFromPoint(x + 5, y + 5) as HTMLElement).click();
    drawNow();
  }
  expect(store.smartKeywords.map(({ word }) => word)).toEqual(['paint', 'roof']);
});
