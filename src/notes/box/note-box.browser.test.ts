import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { makeNote } from '#kit/plans.ts';
import { choose, field, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { flushAllRichSaves } from '#notes/editor/drafts.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderNoteBox } from './note-box.ts';

afterEach(() => document.body.replaceChildren());

let boxes = 0;

/** A box on the screen that keeps its settings, as one of a page does. */
function openBox(store: PlanStore, config: BlockConfig = {}): Block {
  const block: Block = { id: `box-${++boxes}`, kind: 'notepad', config };
  const draw = () => document.body.replaceChildren(renderNoteBox({ store, saveConfig }, block));
  const saveConfig = (changes: BlockConfig) => {
    block.config = { ...block.config, ...changes };
  };
  draw();
  return block;
}

const write = async (words: string) => {
  document.querySelector<HTMLElement>('.rich-body')?.focus();
  await userEvent.keyboard(words);
  flushAllRichSaves();
};

test('the first words in an empty box make a note, and the next ones go on with it', async () => {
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

test('a box that is drawn anew while somebody writes in it has the words of both devices', async () => {
  const store = makeStore({ notes: [makeNote('Plan', { html: '<p>Milk</p>', body: 'Milk' })] });
  const block = openBox(store, { noteId: 'n-plan' });
  document.querySelector<HTMLElement>('.rich-body')?.focus();
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}Bread');
  store.updateNote('n-plan', { html: '<p>Eggs</p><p>Milk</p>', body: 'Eggs\nMilk' });
  document.body.replaceChildren(renderNoteBox({ store }, block));
  const lines = () => [...document.querySelectorAll('.rich-body p')].map(({ textContent }) => textContent);
  expect(lines()).toEqual(['Eggs', 'Milk', 'Bread']);
  flushAllRichSaves();
  expect(store.data.notes[0]?.body).toBe('Eggs\nMilk\nBread');
});

test('a box whose note is gone shows another one', () => {
  const store = makeStore({ notes: [makeNote('Plan', { body: 'Go north' })] });
  const block = openBox(store, { source: 'notebook', pageId: 'n-gone' });
  expect(document.body.textContent).toContain('The note this showed was deleted.');
  press('Show it');
  expect(block.config.noteId).toBeUndefined();
  choose('Note', 'Plan');
  press('Show it');
  expect(document.querySelector('.rich-body')?.textContent).toBe('Go north');
});

test('a notebook is shown as its box says, on the paper of one or the other', () => {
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
