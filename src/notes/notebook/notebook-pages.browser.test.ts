import '#foundation/theme.css';
import { beforeEach, expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { makeNote } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, buttonsNamed, field, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerPages } from '#shell/page-builders.ts';
import { renderNewNotebookPage, renderNotebookCards, renderNotebookPage } from './notebook-pages.ts';
import { forgetNotebookPage } from './notebook-state.ts';

registerPages({ notes: renderNotebookCards, notepad: renderNotebookPage, notepads: renderNewNotebookPage });

beforeEach(() => {
  forgetNotebookPage('np');
  return screen.viewport(1200, 800);
});

/** A plan with a notebook that has the sections Plans (two pages) and Ideas (one page), and with a loose note. */
function notebook() {
  const page = (title: string, sectionId: string, pageOrder: number, fields = {}) =>
    makeNote(title, { notebookId: 'np', sectionId, pageOrder, ...fields });
  return makeStore({
    notepads: [
      {
        id: 'np',
        name: 'Work',
        sections: [
          { id: 'ns-plans', name: 'Plans' },
          { id: 'ns-ideas', name: 'Ideas' },
        ],
        order: 0,
        createdAt: '2026-03-01T10:00:00.000Z',
      },
    ],
    notes: [
      page('One', 'ns-plans', 0),
      page('Two', 'ns-plans', 1, { pinned: true, starred: true }),
      page('Spark', 'ns-ideas', 0),
      makeNote('Loose'),
    ],
  });
}

const drag = (from: HTMLElement, to: HTMLElement) => {
  const dataTransfer = new DataTransfer();
  from.dispatchEvent(new DragEvent('dragstart', { bubbles: true, dataTransfer }));
  for (const type of ['dragover', 'drop']) {
    to.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }));
  }
  from.dispatchEvent(new DragEvent('dragend', { bubbles: true, dataTransfer }));
};
const sectionButton = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('.np-section-open')].find((each) =>
    each.textContent?.startsWith(name),
  ) as HTMLElement;
const pageButton = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('.np-page')].find((each) =>
    each.textContent?.startsWith(name),
  ) as HTMLElement;

test('a notebook opens at the last page, and a new section asks for its name and then for the title of its page', async () => {
  const store = notebook();
  const page = openRoomPage(store, 'notepad', 'np');
  expect(field('Page title').value).toBe('One');
  expect(field<HTMLSelectElement>('View').value).toBe('pages');
  pageButton('Two').click();
  page.go('notes');
  page.go('notepad', 'np');
  expect(field('Page title').value).toBe('Two');

  press('+ New section');
  await expect.poll(() => document.activeElement).toBe(field('Section name'));
  await userEvent.keyboard('Gone{Escape}');
  expect(store.notepad('np')?.sections.map(({ name }) => name)).toEqual(['Plans', 'Ideas', 'Section 3']);
  expect(field('Page title').value).toBe('');
  expect(buttonsNamed('Delete page')).toEqual([]);

  await expect.poll(() => document.activeElement).toBe(field('Page title'));
  await userEvent.keyboard('Trip{Tab}');
  expect(store.undo()).toBe('Renamed a page');
  expect(store.notebookPages('np').at(-1)?.title).toBe('');

  for (const _ of ['to open it', 'to rename it']) sectionButton('Plans').click();
  await expect.poll(() => document.activeElement).toBe(field('Section name'));
  await userEvent.keyboard('Goals{Enter}');
  await expect.poll(() => document.activeElement).toBe(sectionButton('Goals'));

  sectionButton('Goals').click();
  await expect.poll(() => document.activeElement).toBe(field('Section name'));
  await userEvent.keyboard('Aims');
  await userEvent.click(document.querySelector('.rich-body') as HTMLElement);
  await expect.poll(() => sectionButton('Aims')).toBeDefined();
});

test('text on a page is saved before another page opens', async () => {
  const store = notebook();
  openRoomPage(store, 'notepad', 'np');
  sectionButton('Ideas').click();
  document.querySelector<HTMLElement>('.rich-body')?.focus();
  await userEvent.keyboard('Bright');
  sectionButton('Plans').click();
  expect(store.sectionPages('ns-ideas')[0]?.body).toBe('Bright');
});

test('Enter in the title of a page leads to its text, and Escape and Shift+Tab lead back, also out of a list', async () => {
  openRoomPage(notebook(), 'notepad', 'np');
  await userEvent.click(field('Page title'));
  await userEvent.keyboard('Shopping{Enter}');
  expect(document.activeElement).toBe(document.querySelector('.rich-body'));

  await userEvent.keyboard('- Milk{Escape}');
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(document.activeElement?.closest('.np-sheet button, .np-sheet select')).not.toBeNull();
});

test('pages can be dragged to other sections, though each section keeps one, and loose notes can be filed there', async () => {
  const store = notebook();
  openRoomPage(store, 'notepad', 'np');
  const titles = (section: string) => store.sectionPages(section).map(({ title }) => title);
  sectionButton('Ideas').click();
  drag(pageButton('Spark'), sectionButton('Plans'));
  expect(toastText()).toBe('A section keeps at least one page');
  sectionButton('Plans').click();
  drag(pageButton('One'), sectionButton('Ideas'));
  expect([titles('ns-plans'), titles('ns-ideas')]).toEqual([['Two'], ['Spark', 'One']]);

  sectionButton('Ideas').click();
  pageButton('One').focus();
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}');
  expect([titles('ns-ideas'), document.activeElement]).toEqual([['One', 'Spark'], pageButton('One')]);
});

test('the open page stays open while the pages are put in order', async () => {
  const store = makeStore();
  const { id, sections } = store.addNotepad('Trips', { title: 'One' });
  store.addPage(id, sections[0]?.id ?? '', 'Two');
  openRoomPage(store, 'notepad', id);
  pageButton('Two').focus();
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}');
  expect([pageButton('Two').nextElementSibling, field('Page title').value]).toEqual([
    pageButton('One'),
    'One',
  ]);
});

test('the card view shows pinned pages first, and the others by section', () => {
  const store = notebook();
  store.addPage('np', 'ns-plans');
  const page = openRoomPage(store, 'notes', 'nb:np');
  const shown = [...document.querySelectorAll('.nb-part, .note-ref-title')].map((each) => each.textContent);
  expect(shown).toEqual(['Priority Pin', 'Two', 'Plans', 'One', 'Ideas', 'Spark']);
  page.go('notes', 'nb:gone');
  expect(document.body.textContent).toContain('That notebook is gone.');
});

test('a notebook can be created without a name, and then opens', async () => {
  const store = makeStore();
  const page = openRoomPage(store, 'notepads');
  await expect.poll(() => document.activeElement).toBe(field('Name'));
  await userEvent.keyboard('{Enter}');
  const [made] = store.data.notepads;
  expect([made?.name, page.at]).toEqual(['Notebook', `notes?nb:${made?.id}`]);
  expect(button('Notebook')).toBeDefined();
});

test.each([
  [390, 844],
  [1280, 800],
])(
  'at a width of %i pixels, a page that is opened begins in sight, however many others there are',
  async (width, height) => {
    await screen.viewport(width, height);
    const store = makeStore();
    const { id, sections } = store.addNotepad('Trips');
    for (let number = 1; number <= 30; number++) store.addPage(id, sections[0]?.id ?? '', `Page ${number}`);
    openRoomPage(store, 'notepad', id);
    pageButton('Page 30').scrollIntoView({ block: 'nearest' });
    pageButton('Page 30').click();
    expect(field('Page title').value).toBe('Page 30');
    const { top, bottom } = field('Page title').getBoundingClientRect();
    expect([top >= 0, bottom <= height]).toEqual([true, true]);

    const isListed = () => {
      const page = pageButton('Page 30').getBoundingClientRect();
      return page.top >= 0 && page.bottom <= height;
    };
    await expect.poll(isListed).toBe(true);
    await userEvent.type(field('Page title'), '!');
    await expect.poll(() => pageButton('Page 30!')).toBeDefined();
    expect(isListed()).toBe(true);
  },
);

test.each(['side', 'top'] as const)(
  'on a phone, the open one of many sections stays in sight (pages at the %s)',
  async (layout) => {
    await screen.viewport(390, 844);
    const store = makeStore();
    const { id } = store.addNotepad('Trips');
    store.updateNotepad(id, { layout });
    for (let number = 1; number <= 12; number++) store.addSection(id, `Chapter ${number}`);
    openRoomPage(store, 'notepad', id);
    button('Chapter 9').click();
    const isInSight = () => {
      const { left, right } = button('Chapter 9').getBoundingClientRect();
      return left >= 0 && right <= 390;
    };
    await expect.poll(isInSight).toBe(true);
  },
);
