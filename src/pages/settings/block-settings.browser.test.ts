/*
 * Tests the settings window of blocks in a browser: fields are changed as a person would change
 * them, and then the stored block, the preview and the offered choices are checked. A helper draws
 * a view around one block, opens the settings and returns the page together with a function that
 * looks the block up again. Most checks go through that function, so they see what was stored and
 * not what was passed in.
 */
import { afterEach, expect, test } from 'vitest';
import { drawNow } from '#foundation/ui/redraw.ts';
import { closeSideWindow, isSideWindowOpen, sidePaneMemory } from '#foundation/ui/side-window.ts';
import { makeBlock, makeLayout, makeRow, type OpenPage, openPage } from '#kit/pages.ts';
import { makeGoal, makeList, makeTask } from '#kit/plans.ts';
import { buttonsNamed, choose, field, press, write } from '#kit/screen.ts';
import { flushAllRichSaves } from '#notes/editor/drafts.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import { pictureBlock } from '#pages/blocks/picture.ts';
import { pageTools } from '#pages/page-state.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import { findLayoutBlock } from '#plan/pages/layout-model.ts';
import '#boards/feeds/feed-box.ts';
import '#boards/strip/item-box.ts';
import '#kit/page-tools.ts';

registerBlockKinds({ image: pictureBlock });

afterEach(() => {
  closeSideWindow();
  // Tests move to panes such as Display or Filters. Forgetting what was remembered about them lets
  // the next test begin at the usual place.
  sidePaneMemory.clear();
});

/**
 * A function, because a block object that was kept from before could be outdated after a change.
 * It gives undefined once the block is gone.
 */
type Opened = OpenPage & { block(): Block | undefined };

/** Opens the settings of a block on a new view. With `id`, opens those of a block nested in it. */
function openSettings(block: Block, fields: Partial<Dashboard> = {}, id = block.id): Opened {
  // The same layout is drawn and stored as the only dashboard, so edits in the window reach what
  // `block()` reads.
  const layout = makeLayout([makeRow([[block]])], fields);
  const open = openPage(layout, {
    dashboards: [layout],
    lists: [makeList('Home'), makeList('Garden')],
    goals: [makeGoal('Run')],
    tasks: [makeTask('Read')],
  });
  pageTools.openBlockSettings(open.store, layout, id, undefined);
  const stored = () => open.store.data.dashboards[0] ?? layout;
  return Object.assign(open, { block: () => findLayoutBlock(stored(), id) });
}

/**
 * Setting a value by script doesn't make the browser send `change`, so the event is sent by hand
 * to the field that was written.
 */
const change = (name: string, value: string) => write(name, value).dispatchEvent(new Event('change'));
const offered = (name: string) => [...field<HTMLSelectElement>(name).options].map(({ text }) => text);

test('a name is stored as it is typed, and clearing it brings back the default name', () => {
  const open = openSettings(makeBlock('text', { title: 'Old', config: { body: 'Words' } }));
  // The spaces around the name are not stored.
  change('Name', '  Reminder ');
  expect(open.block()?.title).toBe('Reminder');
  expect(document.querySelector('.sw-preview')?.textContent).toContain('Reminder');
  // Hiding the name takes it out of the preview. The title itself is cleared separately below.
  choose('Show name', 'No');
  expect(document.querySelector('.sw-preview')?.textContent).not.toContain('Reminder');
  change('Name', '');
  // The default name is only a placeholder. The stored title stays empty, as the last check shows.
  expect(field('Name').placeholder).toBe('Text');
  choose('Show name', 'Yes');
  expect(open.block()).toMatchObject({ title: '', config: { body: 'Words', showName: true } });
});

test('text shows in the preview while it is written, and closing the window makes it one step to undo', async () => {
  const open = openSettings(makeBlock('text', { config: { body: 'Old' } }));
  const editor = document.querySelector<HTMLElement>('.sw [contenteditable]');
  // The editing commands below act on the selection, so the editor needs the focus first.
  editor?.focus();
  document.execCommand('selectAll');
  document.execCommand('insertText', false, 'New');
  // Saves the draft at once, without waiting for a pause in the typing.
  flushAllRichSaves();
  drawNow();
  expect(document.querySelector('.sw-preview')?.textContent).toContain('New');
  // The redraw of the preview must not replace the editor, or the person would lose the caret
  // while writing.
  expect(document.activeElement).toBe(editor);
  press('Close');
  // The label is polled because the step to undo isn't there at the moment of closing.
  await expect.poll(() => open.store.undoLabel).toBe('Changed the block');
  open.store.undo();
  expect(open.block()?.config.body).toBe('Old');
});

test('what is removed or replaced in the settings of a block can be brought back', () => {
  const tabs = [
    { id: 't1', name: 'One', block: makeBlock('text', { config: { body: 'Words' } }) },
    { id: 't2', name: 'Two', block: null },
  ];
  // Pairs a block with an action that makes it lose something: a whole tab, the block inside a
  // tab, or a picture.
  const cases: [Block, () => void][] = [
    [makeBlock('tabs', { config: { tabs } }), () => buttonsNamed('Remove this tab')[0]?.click()],
    [makeBlock('tabs', { config: { tabs } }), () => choose('Block of tab 1', 'Schedule')],
    [
      makeBlock('image', { config: { url: 'https://example.invalid/a.png' } }),
      () => press('Remove the picture'),
    ],
  ];
  for (const [block, remove] of cases) {
    const open = openSettings(block);
    remove();
    // Makes sure that the action did change the config. Otherwise the check after Undo would hold
    // without anything having been brought back.
    expect(open.block()?.config).not.toMatchObject(block.config);
    press('Undo');
    expect(open.block()?.config).toMatchObject(block.config);
    // The cleanup after each test would come too late here, as the next round opens its own
    // window.
    closeSideWindow();
  }
});

test('a picture can be uploaded in the settings, because its block takes none while the page is arranged', async () => {
  const open = openSettings(makeBlock('image'));
  press('Upload a photo');
  const input = document.querySelector<HTMLInputElement>('input[type=file]');
  if (!input) throw new Error('Nobody is asked for a file.');
  // A list of files can't be constructed directly, but a DataTransfer provides one that an input
  // accepts.
  const chosen = new DataTransfer();
  const canvas = new OffscreenCanvas(4, 4);
  // Some browsers refuse to turn a canvas without a context into a blob, so one is requested
  // although nothing is drawn.
  canvas.getContext('2d');
  chosen.items.add(new File([await canvas.convertToBlob()], 'roof.png', { type: 'image/png' }));
  input.files = chosen.files;
  input.dispatchEvent(new Event('change'));
  // Storing the picture takes time, so its id appears some moments after the event.
  await expect.poll(() => open.block()?.config.imageId).toBeTruthy();
});

test('visibility is set for each kind of screen, and a block always shows on one', () => {
  const open = openSettings(makeBlock('text', { config: { body: 'Words' } }));
  press('Display');
  // There are two menus with this label, and the first in the document is that of the desktop.
  const [desktop] = document.querySelectorAll<HTMLSelectElement>('.sw [aria-label="Visibility"]');
  if (!desktop) throw new Error('The desktop has no menu.');
  desktop.value = 'hidden';
  desktop.dispatchEvent(new Event('change'));
  // Hidden on the desktop is stored as being shown on the phone. The phone's menu then no longer
  // offers to hide the block, which keeps it visible on one kind of screen.
  expect(open.block()).toMatchObject({ show: 'phone' });
  // Of the two menus with this name, the one for phones is found.
  expect(offered('Visibility')).toEqual(['Visible', 'Collapsed']);
});

test('a block without a notebook asks for one, and shows the only one there is when that is chosen', () => {
  const open = openSettings(makeBlock('notepad', { config: { source: 'notebook' } }));
  // Added after the window was opened, so the menu has to pick it up with the redraw.
  const diary = open.store.addNotepad('Diary');
  drawNow();
  // A single notebook isn't chosen on its own; the value stays empty until someone picks it.
  expect(field('Notebook').value).toBe('');
  expect(offered('Notebook')).toEqual(['Pick a notebook', 'A new notebook', 'Diary']);
  choose('Notebook', 'Diary');
  expect(open.block()?.config.notepadId).toBe(diary.id);
  // The entry that asks for a choice is gone once there is one.
  expect(offered('Notebook')).toEqual(['A new notebook', 'Diary']);
});

test('a block inside a tab has no visibility of its own, and removing it leaves the tab empty until that is undone', () => {
  const inner = makeBlock('text', { id: 'inner', config: { body: 'Words' } });
  const tabs = makeBlock('tabs', {
    config: { active: 't1', tabs: [{ id: 't1', name: 'One', block: inner }] },
  });
  // Opens the settings of the inner block, and `block()` follows that one as well, not the tabs
  // around it.
  const open = openSettings(tabs, {}, 'inner');
  press('Display');
  expect(document.querySelectorAll('.sw [aria-label="Visibility"]')).toHaveLength(0);
  // Removal takes three presses: to the pane, to the question and to its confirmation.
  press('Remove');
  press('Delete block');
  press('Delete it from this page');
  expect(isSideWindowOpen()).toBe(false);
  expect(open.block()).toBeUndefined();
  // The tab itself survives with null as its block, so its name and place remain.
  expect(open.store.data.dashboards[0]?.rows[0]?.columns[0]?.blocks).toMatchObject([
    { kind: 'tabs', config: { tabs: [{ id: 't1', block: null }] } },
  ]);
  press('Undo');
  expect(open.block()?.config.body).toBe('Words');
});

test('the window closes when its block is removed elsewhere, and the page filter is offered only if there is one', () => {
  // The page needs a filter of its own here, since the row for it is only offered then.
  const open = openSettings(makeBlock('quadrant'), { lens: { text: 'run' } });
  press('Filters');
  choose('Page filter', 'Ignores');
  expect(open.block()?.config.followsPreset).toBe(false);
  // Empties the page through the store, past the settings window, as a change from elsewhere
  // would.
  open.store.editDashboard('view', (layout) => {
    layout.rows = [makeRow([[]])];
  });
  // Moving to another pane now finds no block, and the window has to close instead of drawing
  // settings for nothing.
  press('Content');
  expect(isSideWindowOpen()).toBe(false);
});

test('a Feed Box keeps at least one kind of item and one source, and its limit stays within range', () => {
  const open = openSettings(
    makeBlock('feed', { config: { feed: { kinds: ['task'], all: true, limit: 50 } } }),
  );
  const feed = () => open.block()?.config.feed;
  // A number above the range is cut to 500, and an empty field counts as 0.
  for (const [typed, limit] of [
    ['900', 500],
    ['', 0],
  ] as const) {
    change('Limit', typed);
    expect(feed()).toMatchObject({ limit });
  }
  press('Filters');
  // Tasks are the only kind at this point, so switching them off has no effect.
  choose('Tasks', 'No');
  expect(feed()).toMatchObject({ kinds: ['task'] });
  // With a second kind present, the same choice for tasks goes through.
  choose('Notes', 'Yes');
  choose('Tasks', 'No');
  expect(feed()).toMatchObject({ kinds: ['note'] });
  choose('Lists', 'No');
  choose('Pillars', 'No');
  choose('No list or pillar', 'No');
  expect(feed()).toMatchObject({ pullFrom: { board: false, pillar: false } });
  press('Cards');
  choose('Picture', 'No');
  choose('Paper', 'White page');
  // Hidden parts are stored as the kind and the part joined by a colon. Choosing Yes later takes
  // the entry out again, which leaves an empty list.
  expect(open.block()?.config).toMatchObject({ hide: ['note:image'], noteLook: { paper: 'white' } });
  choose('Picture', 'Yes');
  expect(open.block()?.config.hide).toEqual([]);
});

test('a block on a view can show another list, and says so if its list was deleted', () => {
  const open = openSettings(makeBlock('items', { config: { board: 'list:l-gone', slot: 'main' } }));
  // The deleted list keeps an entry, so the menu can show the current state. The others are sorted
  // by name, not in the order in which they were made.
  expect(offered('Shows')).toEqual(['(gone)', 'Garden', 'Home']);
  choose('Shows', 'Garden');
  choose('Shape', 'List');
  // The shape is looked up with the list that the block now shows, whereas the sorting below is
  // found in the config of the block.
  expect(open.store.mainBlockView('list', 'l-garden').shape).toBe('list');
  choose('Sort by', 'Name');
  choose('Direction', 'Descending');
  expect(open.block()?.config).toMatchObject({ board: 'list:l-garden', sort: 'title', dir: 'desc' });
});

// Numbers out of range are moved to the nearest allowed one: -3 becomes 1 and 140 becomes 100. A
// limit of 0 for goals gives 5 instead, and an empty percentage counts as 0.
test.each([
  { block: makeBlock('quadrant'), name: 'Limit', typed: '-3', stored: { limit: 1 } },
  { block: makeBlock('goals'), name: 'Limit', typed: '0', stored: { limit: 5 } },
  {
    block: makeBlock('progress', { config: { source: 'manual' } }),
    name: 'Percent',
    typed: '140',
    stored: { value: 100 },
  },
  {
    block: makeBlock('progress', { config: { source: 'manual' } }),
    name: 'Percent',
    typed: '',
    stored: { value: 0 },
  },
])('$name “$typed” of a $block.kind block is stored as $stored', ({ block, name, typed, stored }) => {
  const open = openSettings(block);
  change(name, typed);
  expect(open.block()?.config).toMatchObject(stored);
});

test('progress that was stored for a vision is shown as that of a goal, and a goal can be chosen', () => {
  const open = openSettings(makeBlock('progress', { config: { source: 'vision' } }));
  // The menu shows Goal although the config says vision, so an old value still leads to a valid
  // choice.
  expect(field<HTMLSelectElement>('Looks at').selectedOptions[0]?.text).toBe('Goal');
  choose('Goal', 'Run');
  choose('Target date', 'Hidden');
  expect(open.block()?.config).toMatchObject({ goalId: 'g-run', showDate: false });
  // Going back to the entry that asks for a goal stores null, so the key stays in the config
  // without a goal.
  choose('Goal', 'Pick a goal');
  expect(open.block()?.config.goalId).toBeNull();
});

test('the filter of a block is set chip by chip, and can be removed as a whole', async () => {
  const open = openSettings(makeBlock('habits'));
  press('Filters');
  choose('Filter', 'Yes');
  // Switching the filter on stores an empty one at once. It differs from undefined, which means
  // that there is no filter.
  expect(open.block()?.config.lens).toEqual({});
  // The chips arrive some time after the switch, so the test waits for them before pressing one.
  await expect.poll(() => buttonsNamed('Done')).toHaveLength(1);
  press('Done');
  expect(open.block()?.config.lens).toEqual({ statuses: ['done'] });
  choose('Filter', 'No');
  expect(open.block()?.config.lens).toBeUndefined();
  expect(buttonsNamed('Done')).toHaveLength(0);
});

test('the filter of a block for goals has what goals have, and brings in no goal that was reached', async () => {
  const layout = makeLayout([makeRow([[makeBlock('goals')]])]);
  // The third goal was already reached. It must stay away whatever the filter says.
  const goals = [makeGoal('Run'), makeGoal('Sail'), makeGoal('Swim', { status: 'achieved' })];
  const open = openPage(layout, { dashboards: [layout], goals });
  const shown = () => goals.flatMap(({ title }) => (open.page.textContent?.includes(title) ? title : []));
  pageTools.openBlockSettings(open.store, layout, 'goals', undefined);
  press('Filters');
  choose('Filter', 'Yes');
  // The label of a chip and its state run together in the name of the button, hence the missing
  // space.
  await expect.poll(() => buttonsNamed('From Assistanteither')).toHaveLength(1);
  // Chips that make sense for tasks alone are absent from the filter for goals.
  expect([buttonsNamed('Done'), buttonsNamed('Repeatingeither')]).toEqual([[], []]);
  expect(document.querySelector('.lens-editor')?.textContent).not.toContain('0 tasks');
  // Each press moves the chip one state on, from either to yes and then past yes, where goals that
  // don't come from the Assistant are let through.
  press('From Assistanteither');
  press('From Assistantyes');
  expect(shown()).toEqual(['Run', 'Sail']);
  // The title also appears on the page itself, so the press is confined to the editor of the
  // filter.
  press('Sail', document.querySelector('.lens-editor') ?? undefined);
  expect(shown()).toEqual(['Sail']);
});

test('the box of a list has the settings of any other box, and holds habits unless it is set otherwise', () => {
  const open = openSettings(makeBlock('items', { config: { board: 'list:l-home', done: 'hide' } }));
  const chosen = (name: string) => field<HTMLSelectElement>(name).selectedOptions[0]?.text;
  // Nothing is stored about habits yet, so this is the default.
  expect(chosen('Habits')).toBe('Yes');
  choose('Habits', 'No');
  expect(chosen('Habits')).toBe('No');
  expect(open.block()?.config).toMatchObject({ holdsHabits: false });
  // The stored 'hide' for done items appears as Hidden in the menu named Show.
  expect([chosen('Pictures'), chosen('Show')]).toEqual(['No', 'Hidden']);
  choose('Show', 'Shown');
  choose('Keep for', 'Always');
  expect(open.block()?.config).toMatchObject({ done: 'show', doneKeep: 'always' });
});
