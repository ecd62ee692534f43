/*
 * Draws a page with two `shortcuts` blocks in one column and checks the tiles, the form for new
 * links and the row that edits a link. The tests find controls by their labels and read results
 * from the drawn tiles or from the config in the plan store. The block kind is registered once,
 * before any test opens a page. Only block `one` is given links; block `two` stays empty and shows
 * that an open form belongs to a single block.
 */
import { expect, test, vi } from 'vitest';
import { drawNow } from '#foundation/ui/redraw.ts';
import { makeBlock, makeLayout, makeRow, type OpenPage, openPage } from '#kit/pages.ts';
import { makeList, makeNote } from '#kit/plans.ts';
import { button, choose, field, press, pressKey, write } from '#kit/screen.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import type { Notebook } from '#plan/document/note-types.ts';
import { linksOfBlock, type PageLink } from '#plan/pages/page-links.ts';
import { registerOpeners } from '#shell/openers.ts';
import { linksBlock } from './links-block.ts';

registerBlockKinds({ shortcuts: linksBlock });

/**
 * The id comes from the target, so `link('view', 'week')` gets `lk-week`. Two links to the same
 * target in one block would share an id, and with it the state of being edited.
 */
const link = (type: PageLink['type'], target: string, fields: Partial<PageLink> = {}): PageLink => ({
  id: `lk-${target}`,
  type,
  target,
  ...fields,
});

/**
 * The links are `unknown` so that a test can also store entries that are no links.
 */
const open = (links: unknown[], records: Parameters<typeof openPage>[1] = {}): OpenPage =>
  openPage(
    makeLayout([
      makeRow([
        ['one', 'two'].map((id) =>
          makeBlock('shortcuts', { id, config: { source: 'own', links: id === 'one' ? links : [] } }),
        ),
      ]),
    ]),
    records,
  );

/**
 * Reads the first block only, through the same function that the block uses for drawing.
 */
const stored = ({ store }: OpenPage) =>
  linksOfBlock(store.data.dashboards[0]?.rows[0]?.columns[0]?.blocks[0]?.config ?? {});
const tiles = ({ page }: OpenPage) => [...page.querySelectorAll<HTMLAnchorElement>('a.launch-open')];

test('each link leads to its target, and links to deleted items or invalid addresses lead nowhere', () => {
  const notebook = {
    id: 'np',
    name: 'Journal',
    view: 'pages',
    order: 0,
    sections: [{ id: 'ns', name: 'Days' }],
  } as Notebook;
  const presetNotebookPage = vi.fn();
  registerOpeners({ presetNotebookPage });
  const page = open(
    [
      link('board', 'list:l-home'),
      link('board', 'list:gone', { label: 'Old list' }),
      link('notepad', 'np'),
      link('page', 'n-monday'),
      link('view', 'week'),
      link('view', 'view'),
      link('link', 'https://www.example.org/a'),
      link('link', 'javascript:alert(1)'),
      'no link',
    ],
    {
      lists: [makeList('Home')],
      notepads: [notebook],
      notes: [makeNote('Monday', { notebookId: 'np', sectionId: 'ns' })],
    },
  );
  const shown = tiles(page).map((tile) => {
    const name = tile.querySelector('.launch-name')?.textContent;
    return `${name}: ${tile.getAttribute('href')}`;
  });
  // Nine entries went in and eight tiles come out. The bare string is dropped, while the deleted
  // list and the `javascript:` address keep a tile without an `href`, which reads as null here.
  expect(shown).toEqual([
    'Home: #list?q=l-home',
    'Old list: null',
    'Journal: #notepad?q=np',
    'Monday: #notepad?q=np',
    'The week: #week',
    'My view: #views?q=view',
    'example.org: https://www.example.org/a',
    'javascript:alert(1): null',
  ]);
  // The address of a page link names only its notebook, `#notepad?q=np`. The section and the page
  // have to be passed on by the click handler, which is what the mock records.
  const monday = tiles(page)[3];
  // This stops the browser from following the address, while the tile's own click handler still
  // runs.
  monday?.addEventListener('click', (event) => event.preventDefault());
  monday?.click();
  expect(presetNotebookPage).toHaveBeenCalledWith('np', 'ns', 'n-monday');
});

test('a link is added to the block whose form is open, and only one form is open at a time', async () => {
  const page = open([], { lists: [makeList('Home')] });
  press('+ Add link', page.page.querySelector('[data-block-id="two"]') ?? document);
  press('+ Add link', page.page.querySelector('[data-block-id="one"]') ?? document);
  expect(page.page.querySelectorAll('.launch-panel')).toHaveLength(1);
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('What the link leads to');

  choose('What the link leads to', 'Home');
  // Choosing an item has added the first link and closed the form, so the button is there again
  // for the second one.
  press('+ Add link', page.page.querySelector('[data-block-id="one"]') ?? document);
  write('Website', 'not a place');
  pressKey('Enter');
  expect(page.page.querySelector('[role="alert"]')?.textContent).toBe(
    'That is not a web address I can open.',
  );
  write('Website', 'example.org').blur();
  // A new notebook changes the choices of the form while it is open.
  page.store.addNotepad('Trips');
  // The redraw has to keep the text that was typed, because Enter adds `example.org` below without
  // typing it again.
  drawNow();
  field('Website').focus();
  pressKey('Enter');
  expect(stored(page)).toMatchObject([
    { type: 'board', target: 'list:l-home' },
    { type: 'link', target: 'https://example.org/', label: null },
  ]);
  // Adding closes the form and gives the focus back to the button that opened it.
  await expect.poll(() => document.activeElement?.textContent).toBe('+ Add link');
});

test('a link can be renamed, moved, removed and brought back at its tile', () => {
  const page = open([link('view', 'today'), link('view', 'week')]);
  const targets = () => stored(page).map(({ target, label }) => label ?? target);
  press('Rename, recolor or remove Today');
  write('Name of the link', 'Now').dispatchEvent(new Event('change'));
  expect(targets()).toEqual(['Now', 'week']);
  // The link is already the first one, so this must change nothing instead of moving it out of the
  // list.
  press('Move earlier');
  expect(targets()).toEqual(['Now', 'week']);
  press('Move later');
  expect(targets()).toEqual(['week', 'Now']);
  press('Remove');
  expect(targets()).toEqual(['week']);
  // The row for editing must close with its link and not pass on to the neighbor that remains.
  expect(button('Rename, recolor or remove The week').ariaExpanded).toBe('false');
  press('Undo');
  expect(targets()).toEqual(['week', 'Now']);
});

test('the arrow of a link stays under the pointer while it moves the link on', () => {
  const { page } = open(['today', 'week', 'tasks'].map((target) => link('view', target)));
  // The large padding gives the page room to scroll either way, which it needs to make up for the
  // distance that the tile moves.
  page.closest('main')?.setAttribute('style', 'width: 200px; padding-block: 1000px');
  press('Rename, recolor or remove All tasks');
  const top = () => Math.round(button('Move earlier').getBoundingClientRect().top);
  button('Move earlier').scrollIntoView({ block: 'center' });
  const before = top();
  press('Move earlier');
  expect(top()).toBe(before);
});
