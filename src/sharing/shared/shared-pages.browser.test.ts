import { expect, test, vi } from 'vitest';
import { removeToasts } from '#foundation/ui/toasts.ts';
import { drag } from '#kit/drag.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, field, press, toastText, write } from '#kit/screen.ts';
import { ben, makeMember, makeRecord, makeShare, me, startSharing } from '#kit/sharing.ts';
import { makeStore } from '#kit/stores.ts';
import type { Share, SharedRecord, ShareMember } from '#plan/sharing/share-state.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import { registerPages } from '#shell/page-builders.ts';
import { renderAssignedToMe } from './assigned-to-me.ts';
import { renderSharedPage } from './shared-page.ts';

registerPages({ shared: renderSharedPage });

async function openShare(fields: Partial<Share>, records: SharedRecord[], member: Partial<ShareMember> = {}) {
  const store = makeStore();
  const share = makeShare('s', 'x', { owner_id: ben, owner_email: 'ben@example.org', ...fields });
  const joined = makeMember('s', 'me@example.org', { user_id: me, ...member });
  const { engine } = await startSharing(store, [share], [joined], records);
  const page = openRoomPage(store, 'shared', 's');
  return { engine, page };
}

const textOf = (name: string) => document.querySelector(`section[aria-label="${name}"]`)?.textContent;

test('a notebook shows its pages by section, without dangerous markup', async () => {
  const meta = {
    lanes: [
      { id: 'b', name: 'Soups', order: 1 },
      { id: 'a', name: 'Bread', order: 0 },
    ],
  };
  const { engine } = await openShare(
    { board_kind: 'notebook', meta },
    [
      makeRecord('s', 'Leek', { laneId: 'b', body: '1 < 2\nleeks' }),
      makeRecord('s', 'Rye', { laneId: 'gone', body: '', html: '<b>Rye</b><img src=x onerror="alert(1)">' }),
    ],
    { perms: { edit: true } },
  );
  expect([...document.querySelectorAll('h2')].map(({ textContent }) => textContent)).toEqual([
    'Bread',
    'Soups',
  ]);
  expect(textOf('Soups')).toContain('1 < 2');
  expect(textOf('Bread')).toContain('Rye');
  expect(document.querySelector('[onerror]')).toBeNull();

  const [add] = document.querySelectorAll<HTMLInputElement>('[aria-label="Add a note"]');
  framePieces.adderOnShared?.(makeStore(), 's')?.();
  expect(document.activeElement).toBe(add);
  if (!add) throw new Error('Nothing can be added.');
  add.value = 'Spelt';
  add.focus();
  add.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  // The field keeps the focus for the next page.
  await expect.poll(() => textOf('Bread')).toContain('Spelt');
  expect(document.activeElement?.ariaLabel).toBe('Add a note');
  press('Leek');
  field('Name').value = 'Leek soup';
  field('Name').blur();
  const titles = () => engine.recordsOf('s').map(({ data }) => data.title);
  await expect.poll(titles).toEqual(['Leek soup', 'Rye', 'Spelt']);

  // Changes by others are shown too.
  engine.takeRows('s', [{ ...makeRecord('s', 'Rye', { body: 'Rye and water', laneId: 'a' }), rev: 5 }]);
  engine.emit();
  await expect.poll(() => textOf('Bread')).toContain('Rye and water');
});

test('if two people write on the same page, the texts of both are kept, without duplicates', async () => {
  const { engine } = await openShare(
    { board_kind: 'notebook' },
    [makeRecord('s', 'Pancakes', { body: '', html: '<p>Flour</p>' })],
    { perms: { edit: true } },
  );
  const stored = () => engine.recordsOf('s').map(({ data }) => 'html' in data && data.html);
  const text = document.querySelector<HTMLElement>('[contenteditable="true"]');
  const type = async (words: string) => {
    document.execCommand('insertText', false, words);
    await expect.poll(() => stored()[0]).toContain(words);
  };
  text?.focus();
  getSelection()?.selectAllChildren(text as HTMLElement);
  getSelection()?.collapseToEnd();
  await type(', eggs');
  const [record] = engine.recordsOf('s');
  const data = { ...record?.data, html: '<p>Flour, eggs</p><p>Milk</p>' };
  await engine.sync.rest('PATCH', 'shared_records?share_id=eq.s', { data });
  await engine.run();
  await type(' and salt');
  expect(stored()).toEqual(['<p>Flour, eggs and salt</p><p>Milk</p>']);

  // Other pages come and go beside the one that the person is writing on, which stays even if it is deleted.
  const pages = () =>
    [...document.querySelectorAll('.shared-page-card')].map((card) => card.getAttribute('aria-label'));
  const take = (title: string, fields: Partial<SharedRecord>) => {
    engine.takeRows('s', [{ ...makeRecord('s', title, { body: 'x' }), ...fields } as SharedRecord]);
    engine.emit();
  };
  take('Waffles', { rev: 1 });
  await expect.poll(pages).toEqual(['Pancakes', 'Waffles']);
  const gone = { rev: 99, deleted_at: '2026-03-04T10:00:00Z', writes: [] };
  take('Waffles', gone);
  take('Pancakes', gone);
  await expect.poll(pages).toEqual(['Pancakes']);
  expect(document.querySelector('.shared-page-card')?.textContent).toContain('ben has deleted “Pancakes”.');
  expect(document.activeElement).toBe(text);
});

test('who may no longer write in a notebook keeps what they have written and begun there', async () => {
  const { engine } = await openShare(
    { board_kind: 'notebook' },
    [makeRecord('s', 'Pancakes', { body: '', html: '<p>Flour</p>' })],
    { perms: { edit: true } },
  );
  const refused = vi.fn();
  engine.onRefused = ({ change }) => refused(change.data?.body);
  write('Add a note', 'Waffles').blur();
  const text = document.querySelector<HTMLElement>('[contenteditable="true"]');
  text?.focus();
  getSelection()?.selectAllChildren(text as HTMLElement);
  getSelection()?.collapseToEnd();
  await engine.sync.rest('PATCH', 'share_members', { role: 'viewer', perms: {} });
  await engine.run();
  for (const [words, all] of [
    [', eggs', 'Flour, eggs'],
    [' and salt', 'Flour, eggs and salt'],
  ]) {
    document.execCommand('insertText', false, words);
    await vi.waitFor(() => expect(refused).toHaveBeenLastCalledWith(all));
    expect(text?.textContent).toBe(all);
  }
  text?.blur();
  await expect.poll(() => field('Add a note').readOnly).toBe(true);
  expect(field('Add a note').value).toBe('Waffles');
});

/** A board on a shared view. Its columns are named by their ids. */
const box = (board: string, name: string, ids: string[]) => ({
  kind: 'list' as const,
  board,
  name,
  lanes: ids.map((id, order) => ({ id, name: id, order, done: id === 'Done' })),
});

test('a view shows each board with its items, including those without a column', async () => {
  const blocks = [{ kind: 'text' as const, html: '<p>Hello</p>' }, box('list:a', 'House', ['One', 'Two'])];
  const rows = [
    {
      columns: [
        { span: 2, blocks },
        { span: 1, blocks: [box('list:b', 'Car', [])] },
      ],
    },
  ];
  await openShare({ board_kind: 'view', meta: { view: { rows } } }, [
    makeRecord('s', 'Paint', { board: 'list:a', laneId: 'Two' }),
    makeRecord('s', 'Sweep', { board: 'list:a' }),
    makeRecord('s', 'Colours', { board: 'list:a', laneId: 'Two', body: 'Blue' }),
    makeRecord('s', 'Wash', { board: 'list:b' }),
  ]);
  expect(['One', 'Two', 'Car'].map(textOf)).toEqual([
    expect.stringContaining('Sweep'),
    expect.stringMatching(/Paint.*Colours.*Blue/),
    expect.stringContaining('Wash'),
  ]);
  expect(document.querySelector('main')?.textContent).toContain('Hello');

  framePieces.adderOnShared?.(makeStore(), 's')?.();
  write('Name', 'Mop');
  press('Save');
  await expect.poll(() => textOf('One')).toContain('Mop');
});

test('a task on a view can only be moved within its board, and a drop on another one says so', async () => {
  const blocks = [box('list:a', 'Groceries', ['To buy', 'Someday']), box('list:b', 'Trip', ['Plan', 'Done'])];
  const meta = { view: { rows: [{ columns: [{ span: 1, blocks }] }] } };
  const { engine } = await openShare({ board_kind: 'view', meta }, [
    makeRecord('s', 'Figs', { board: 'list:a', laneId: 'Someday' }),
  ]);
  const drop = (name: string) => {
    const column = document.querySelector(`section[aria-label="${name}"]`) as HTMLElement;
    drag(button('Figs').closest('.task') as HTMLElement, column);
    return engine.task('s', 'r-Figs')?.data;
  };
  for (const name of ['Plan', 'Done']) {
    expect(drop(name)).toMatchObject({ laneId: 'Someday', status: 'open' });
    expect(toastText()).toBe('Only the owner can move a task to another list.');
    removeToasts();
    // By then, the image of the dragged row is gone.
    await new Promise(requestAnimationFrame);
  }
  expect(drop('To buy')).toMatchObject({ laneId: 'To buy' });
  expect(toastText()).toBeUndefined();
});

test('the list of assigned tasks shows those that are due, and how many others there are', async () => {
  const gives = { assignee: me };
  const { engine } = await openShare({ name: 'Trip' }, [
    makeRecord('s', 'Later', { ...gives, scheduledFor: '2026-04-01' }),
    makeRecord('s', 'Of nobody'),
    makeRecord('s', 'Now', { ...gives, scheduledFor: '2026-03-01', deadline: '2026-05-01' }),
    makeRecord('s', 'Whenever', gives),
    makeRecord('s', 'Due', { ...gives, deadline: '2026-03-02' }),
  ]);
  const went: string[] = [];
  const list = (options: Parameters<typeof renderAssignedToMe>[2]) =>
    renderAssignedToMe(engine, (page, query = '') => went.push(`${page}?${query}`), options);
  const due = list({ day: '2026-03-02', limit: 2 });
  expect([...(due?.querySelectorAll('li') ?? [])].map(({ textContent }) => textContent)).toEqual([
    'NowTrip · Due 2026-05-01',
    'WheneverTrip',
  ]);
  if (due) document.body.append(due);
  press('1 more', due ?? document);
  button('Trip', due ?? document).click();
  expect(went).toEqual(['shared?', 'shared?s']);
  expect(list({ whose: () => 'all' })?.querySelectorAll('li')).toHaveLength(5);
  expect(list({ isShown: () => false })).toBeNull();

  field('Done: Now', due ?? document).click();
  await expect.poll(() => list({})?.textContent).not.toContain('Now');
});
