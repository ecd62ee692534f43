import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { buildElement, makeButton } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { makeBlock, makeLayout, makeRow, openPage } from '#kit/pages.ts';
import { makeGoal, makeHabit, makeList, makePlan, makeTask } from '#kit/plans.ts';
import { press, pressKey } from '#kit/screen.ts';
import { flushAllRichSaves } from '#notes/editor/drafts.ts';
import { type BlockActions, registerBlockKinds } from '#pages/block-kinds.ts';
import { linksBlock } from '#pages/links/links-block.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import { tabsOfBlock } from '#plan/pages/layout-model.ts';
import { greeting } from './greeting.ts';
import { tabsBlockNeedsSetup } from './tabs.ts';

registerBlockKinds({ shortcuts: linksBlock });

beforeEach(() => page.viewport(1100, 900));

const pageOf = (...blocks: Block[]) => makeLayout([makeRow([blocks])]);
const titlesIn = (root: ParentNode) =>
  [...root.querySelectorAll('.title-t')].map(({ textContent }) => textContent);

test('a block follows the filter of its page, unless its settings say otherwise', () => {
  const lists = [makeList('Home'), makeList('Work')];
  const tasks = lists.map(({ id, name }) => makeTask(`${name} task`, { listId: id }));
  const block = (config = {}) => makeBlock('tasks', { config: { scope: 'unscheduled', ...config } });
  const open = (config: object, lens?: TaskLens) =>
    titlesIn(
      openPage(
        { ...pageOf(block(config)), ...(lens && { lens }) },
        { lists, tasks },
        { view: 'list', query: 'l-home' },
      ).page,
    );
  expect(open({})).toEqual(['Home task']);
  expect(open({ scope: 'lens' })).toEqual(['Home task']);
  expect(open({ followsPreset: false })).toEqual(['Home task', 'Work task']);
  expect(open({}, { text: 'nothing like it' })).toEqual([]);
});

test('of the habits of other spaces, a block has only those of lists that its filter names', () => {
  const spaces = ['Work', 'Club', 'Home'].map((name) => ({
    id: name,
    name,
    hue: 0,
    order: 0,
    createdAt: '',
  }));
  const lists = spaces.map(({ id }) => makeList(id, { spaceId: id }));
  const habits = lists.map(({ id, name }) => makeHabit(name, { listId: id }));
  const shown = (lens: TaskLens) => {
    const block = makeBlock('habits', { config: { lens } });
    const { page: drawn } = openPage(pageOf(block), { spaces, lists, habits });
    return habits.flatMap(({ label }) => (drawn.textContent?.includes(label) ? label : []));
  };
  setCurrentSpace(makePlan({ spaces }), 'Work');
  onTestFinished(() => {
    setCurrentSpace(makePlan(), 'all');
  });
  expect([shown({}), shown({ lists: ['l-club'] })]).toEqual([['Work'], ['Work', 'Club']]);
});

test('a tabs block keeps the chosen tab, and a change in a tab is applied to the tabs as they are stored now', () => {
  let inner: BlockActions = {};
  registerBlockKinds({
    probe: {
      draw(context) {
        inner = context;
        return document.createElement('p');
      },
    },
  });
  const tabs = ['One', 'Two'].map((name) => ({
    id: name,
    name,
    block: makeBlock('probe', { id: `in-${name}` }),
  }));
  const { store } = openPage(pageOf(makeBlock('tabs', { config: { tabs } })));
  const stored = () => store.data.dashboards[0]?.rows[0]?.columns[0]?.blocks[0];
  press('Two');
  expect(stored()?.config.active).toBe('Two');

  store.updateBlock('view', 'tabs', {
    config: { tabs: tabs.map((tab) => ({ ...tab, name: `${tab.name}!` })) },
  });
  inner.saveConfig?.({ words: 'new' });
  expect(stored() && tabsOfBlock(stored() as Block)).toMatchObject([
    { name: 'One!', block: { config: {} } },
    { name: 'Two!', block: { config: { words: 'new' } } },
  ]);
});

test('a tabs block is not set up while the tab that it shows is empty', () => {
  const tabs = [
    { id: 't1', name: 'Full', block: makeBlock('text') },
    { id: 't2', name: 'Empty', block: null },
  ];
  const needsSetup = (config: BlockConfig) => tabsBlockNeedsSetup(makeBlock('tabs', { config }));
  expect([
    needsSetup({ tabs, active: 't1' }),
    needsSetup({ tabs, active: 'gone' }),
    needsSetup({ tabs, active: 't2' }),
    needsSetup({}),
  ]).toEqual([false, false, true, true]);
});

test('a tabs block whose open tab holds something unknown shows the first that it can draw', () => {
  const tabs = ['from-a-newer-version', 'probe', 'clock'].map((kind) => ({
    id: kind,
    name: `Tab ${kind}`,
    block: makeBlock(kind),
  }));
  registerBlockKinds({ probe: { draw: () => buildElement('p', null, 'Drawn') } });
  const block = makeBlock('tabs', { config: { tabs, active: 'from-a-newer-version' } });
  const { page: drawn, store } = openPage(pageOf(block));
  expect(drawn.querySelector('[role="tab"][aria-selected="true"]')?.textContent).toBe('Tab probe');
  expect(drawn.querySelector('[role="tabpanel"]')?.textContent).toBe('Drawn');
  expect(store.data.dashboards[0]?.rows[0]?.columns[0]?.blocks[0]).toEqual(block);
});

test('an empty tab offers blocks, and holds the chosen one', () => {
  const tabs = [{ id: 't1', name: 'Empty', block: null }];
  const open = openPage(pageOf(makeBlock('tabs', { config: { tabs } })), {
    goals: [makeGoal('Run a marathon')],
  });
  expect(open.page.querySelector('[title="The ones asking today, tickable here."]')).toBeNull();
  press('Goals', open.page);
  expect(open.page.textContent).toContain('Run a marathon');
});

test('a text block is edited in place, and keeps the text through redraws', async () => {
  const open = openPage(pageOf(makeBlock('text')));
  const config = () => open.store.data.dashboards[0]?.rows[0]?.columns[0]?.blocks[0]?.config;
  const editor = () => open.page.querySelector<HTMLElement>('[contenteditable]');
  press('Write something');
  expect(document.activeElement).toBe(editor());
  document.execCommand('insertText', false, 'Be kind');
  open.drawAnew();
  await expect.poll(() => document.activeElement).toBe(editor());
  document.execCommand('insertText', false, ' today');
  pressKey('Escape');
  expect(editor()).toBeNull();
  await expect.poll(() => document.activeElement?.getAttribute('title')).toBe('Double-click to edit');
  expect(open.page.textContent).toBe('Be kind today');
  expect(config()).toMatchObject({ body: 'Be kind today', html: expect.stringContaining('Be kind today') });
  expect(open.store.undo()).toBe('Changed the block');
  expect([config()?.body, open.store.undoLabel]).toEqual([undefined, undefined]);
});

test('a text block shows its last words, also when it is drawn again and while one writes elsewhere on the page', async () => {
  registerBlockKinds({ field: { draw: () => buildElement('input', { value: 'Half a wo' }) } });
  const open = openPage(pageOf(makeBlock('text'), makeBlock('field')));
  const text = () => open.page.querySelector('[data-words]');
  press('Write something');
  document.execCommand('insertText', false, 'Be kind');
  flushAllRichSaves();
  // Such a press leaves the focus where it is.
  makeButton('', () => open.store.updateSettings({ sounds: false }), 'Mute').click();
  drawNow();
  expect(text()?.querySelector('[contenteditable]')?.textContent).toBe('Be kind');
  open.page.querySelector('input')?.focus();
  await expect.poll(() => text()?.textContent).toBe('Be kind');
});

test('what others write in a text block stays, also when one is writing there', () => {
  const open = openPage(pageOf(makeBlock('text', { config: { body: 'Be kind' } })));
  const blockNow = () => open.store.data.dashboards[0]?.rows[0]?.columns[0]?.blocks[0];
  open.page.querySelector('[title="Double-click to edit"]')?.dispatchEvent(new MouseEvent('dblclick'));
  document.execCommand('insertText', false, '!');
  flushAllRichSaves();
  document.execCommand('insertText', false, ' Today');
  open.store.keepBlockConfig('view', 'text', { html: '<p>Be kind!</p><p>Be brave</p>' });
  drawNow();
  pressKey('Escape');
  expect(blockNow()?.config.body).toBe('Be kind! Today\nBe brave');
  open.store.undo();
  expect(blockNow()?.config.html).toBe('<p>Be kind!</p><p>Be brave</p>');
});

test('one press outside ends editing a text block, although the press also redraws the page', async () => {
  const open = openPage(pageOf(makeBlock('text')));
  const editor = () => open.page.querySelector('[contenteditable]');
  const beside = makeButton('', open.drawAnew, 'Beside');
  document.body.append(beside);
  onTestFinished(() => beside.remove());
  press('Write something');
  document.execCommand('insertText', false, 'Be kind');
  await userEvent.click(beside);
  await expect.poll(editor).toBeNull();
  expect(open.page.textContent).toContain('Be kind');
  expect(document.activeElement).toBe(beside);
});

test('a page can’t contain the page of the person’s own views, which may show this very page', () => {
  const drawn = (view: string) => openPage(pageOf(makeBlock('view', { config: { view } }))).page.textContent;
  expect(drawn('week')).toBe('The page week');
  expect(drawn('views')).toBe('That page can’t go in a column.');
});

test('a pin opens web addresses only', () => {
  const opened = vi.spyOn(window, 'open').mockReturnValue(null);
  const shortcuts = ['https://example.com/', 'javascript:alert(1)'].map((targetId, order) => ({
    id: `s${order}`,
    targetType: 'link',
    targetId,
    label: `Link ${order}`,
    icon: null,
    folderId: null,
    order,
  }));
  openPage(pageOf(makeBlock('shortcuts', { config: { source: 'pins' } })), { shortcuts });
  press('Link 1');
  expect(opened).not.toHaveBeenCalled();
  press('Link 0');
  expect(opened).toHaveBeenCalledWith('https://example.com/', '_blank', 'noopener,noreferrer');
});

test.each([
  ['04:59', 'Still up'],
  ['05:00', 'Good morning'],
  ['12:00', 'Good afternoon'],
  ['18:00', 'Good evening'],
])('at %s a person is greeted with “%s”', (time, words) => {
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  expect(greeting(hours * 60 + minutes)).toBe(words);
});
