import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Signal } from '#foundation/signals.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { makeNote } from '#kit/plans.ts';
import { button, choose, field, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { flushAllRichSaves } from '#notes/editor/drafts.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderNoteBox } from './note-box.ts';

afterEach(() => document.body.replaceChildren());

let boxes = 0;

/** Shows a note box that stores its settings like a block on a page. */
function openBox(store: PlanStore, first: BlockConfig = {}): Pick<Block, 'config'> {
  const config = new Signal(first);
  const id = `box-${++boxes}`;
  const saveConfig = (changes: BlockConfig) => {
    config.value = { ...config.value, ...changes };
  };
  const draw = () => [renderNoteBox({ store, saveConfig }, { id, kind: 'notepad', config: config.value })];
  document.body.replaceChildren(followedDiv('', draw));
  return {
    get config() {
      return config.value;
    },
  };
}

const write = async (words: string) => {
  document.querySelector<HTMLElement>('.rich-body')?.focus();
  await userEvent.keyboard(words);
  flushAllRichSaves();
};

test('the first words in an empty box create a note, and the following ones are added to it', async () => {
  const store = makeStore();
  const block = openBox(store);
  await write('  ');
  expect(store.data.notes).toEqual([]);
  await write('Milk');
  await write(' and bread');
  expect(store.data.notes.map(({ body }) => body.trim())).toEqual(['Milk and bread']);
  expect(block.config).toMatchObject({ source: 'note', noteId: store.data.notes[0]?.id });

  store.undo();
  expect(store.data.notes).toEqual([]);
  await write('!');
  expect(store.data.notes).toMatchObject([{ body: expect.stringContaining('!') }]);
});

test('if another device writes at the same time, the box shows it, and typing goes on', async () => {
  const store = makeStore({ notes: [makeNote('Plan', { html: '<p>Milk</p>', body: 'Milk' })] });
  openBox(store, { noteId: 'n-plan' });
  const text = document.querySelector<HTMLElement>('.rich-body');
  text?.focus();
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}Bread');
  store.updateNote('n-plan', { html: '<p>Eggs</p><p>Milk</p>', body: 'Eggs\nMilk' });
  await userEvent.keyboard(' and');
  flushAllRichSaves();
  await userEvent.keyboard(' rye');
  expect([document.activeElement, text?.textContent]).toEqual([text, 'EggsMilkBread and rye']);
  flushAllRichSaves();
  expect(store.data.notes[0]?.body).toBe('Eggs\nMilk\nBread and rye');
});

test('a press beside the button in the corner is for the text', () => {
  const body = Array(9).fill('Milk and bread').join(' ');
  openBox(makeStore({ notes: [makeNote('Plan', { body })] }), { noteId: 'n-plan' });
  const { left, bottom } = button('Pop it open').getBoundingClientRect();
  expect(document.elementFromPoint(left + 14, bottom + 5)?.closest('.rich-body')).not.toBeNull();
});

test('a box whose note was deleted shows another one', () => {
  const store = makeStore({ notes: [makeNote('Plan', { body: 'Go north' })] });
  const block = openBox(store, { source: 'notebook', pageId: 'n-gone' });
  expect(document.body.textContent).toContain('The note this showed was deleted.');
  press('Show it');
  expect(block.config.noteId).toBeUndefined();
  choose('Note', 'Plan');
  press('Show it');
  expect(document.querySelector('.rich-body')?.textContent).toBe('Go north');
});

test('a notebook is shown in the layout that the box sets, on the paper of the box or of the notebook', () => {
  const store = makeStore();
  const pad = store.addNotepad('Trips', { title: 'North' });
  store.updateNotepad(pad.id, { look: { paper: 'yellow', font: 'serif' } });
  const block = openBox(store, { source: 'notebook' });
  press('Show it');
  expect(block.config.notepadId).toBe(pad.id);
  expect(field<HTMLSelectElement>('Page').selectedOptions[0]?.text).toBe('North');
  expect(document.querySelector('.rich-body')?.className).toContain('is-yellow font-serif');
  openBox(store, { ...block.config, layout: 'side', paper: 'white' });
  expect(document.querySelector('.np-page, .np-chip')).not.toBeNull();
  expect(document.querySelector('.rich-body')?.className).toContain('is-white font-serif');
});
