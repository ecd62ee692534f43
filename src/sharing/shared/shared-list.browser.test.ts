import { beforeEach, expect, test, vi } from 'vitest';
import { page as browser, userEvent } from 'vitest/browser';
import { SupabaseError } from '#cloud/backend-error.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { afterTwoFrames } from '#foundation/ui/after-paint.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { removeToasts } from '#foundation/ui/toasts.ts';
import { drag } from '#kit/drag.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, buttonsNamed, choose, field, press, toastText, write } from '#kit/screen.ts';
import { ben, makeMember, makeRecord, makeShare, me, startSharing } from '#kit/sharing.ts';
import { makeStore } from '#kit/stores.ts';
import type { SharedRecord, ShareMember } from '#plan/sharing/share-state.ts';
import { openNewItem } from '#shell/new-items.ts';
import { registerOpeners } from '#shell/openers.ts';
import { registerPages } from '#shell/page-builders.ts';
import { ShellCore } from '#shell/shell-core.ts';
import { shellToast } from '#shell/toast.ts';
import { noteDoneOnShare, undoNewest } from '#shell/undo.ts';
import { keepBegun } from '#store/comment-drafts.ts';
import { openSharedTask, renderSharedPage } from './shared-page.ts';

registerPages({ shared: renderSharedPage });

beforeEach(() => {
  removeToasts();
  keepBegun('shared:s:r-Tent', '');
  return browser.viewport(1100, 900);
});

const lanes = [
  { id: 'buy', name: 'To buy', order: 0 },
  { id: 'now', name: 'Now', order: 1, rule: 'today' },
  { id: 'done', name: 'Done', order: 2, done: true },
];

/** Opens the page of a list that Ben shares with the person. */
async function openList(member: Partial<ShareMember>, records: SharedRecord[] = []) {
  const store = makeStore();
  const share = makeShare('s', 'l', {
    owner_id: ben,
    owner_email: 'ben@example.org',
    name: 'Trip',
    meta: { lanes },
  });
  const sharing = await startSharing(
    store,
    [share],
    [makeMember('s', 'me@example.org', { user_id: me, ...member })],
    records,
  );
  const page = openRoomPage(store, 'shared', 's');
  const find = (title: string) =>
    sharing.engine.recordsOf('s').find(({ data }) => data.title === title)?.data;
  return { ...sharing, store, page, find };
}

const nextMonth = addDays(todayKey(), 30);
const says = () => document.body.textContent ?? '';
const row = (title: string) => button(title).closest('.task') as HTMLElement;
const column = (name: string) => document.querySelector(`section[aria-label="${name}"]`) as HTMLElement;
/** Waits until the image of the dragged row is gone. */
const settled = () => new Promise(requestAnimationFrame);

test('the create button adds to the list that is open, if the person may', async () => {
  const { store, find } = await openList({ role: 'participant' });
  const openNew = vi.fn();
  registerOpeners({ openNew });
  const shell = new ShellCore(store, document.createElement('div'));
  Object.assign(shell, { current: 'shared', query: 's' });
  openNewItem(shell);
  write('Name', 'Butter');
  press('Save');
  await vi.waitFor(() => expect(find('Butter')).toMatchObject({ laneId: 'buy' }));
  openNewItem(shell, 'task');
  Object.assign(shell, { query: '' });
  openNewItem(shell);
  expect(openNew).toHaveBeenCalledTimes(2);
});

test('a new task that was being typed when the page was closed is there the next time', async () => {
  await openList({ role: 'participant' });
  press('Add task to To buy');
  write('Name', 'Butter');
  write('Notes', 'salted').blur();
  // The page closes without closing the sheet.
  document.querySelector('.shared-task-back')?.remove();
  press('Add task to To buy');
  expect([field('Name').value, field('Notes').value]).toEqual(['Butter', 'salted']);
  // Another tab that is open sees it only when it is no longer being written.
  const offeredElsewhere = () => {
    dispatchEvent(new StorageEvent('storage', { key: 'orvane.shared.draft' }));
    press('Add task to To buy');
    return field('Name').value;
  };
  expect(offeredElsewhere()).toBe('');
  document.querySelector('.shared-task-back')?.remove();
  dispatchEvent(new Event('pagehide'));
  expect(offeredElsewhere()).toBe('Butter');
  press('Save');
  press('Add task to To buy');
  expect(field('Name').value).toBe('');
});

test('a viewer can change nothing and is told why, until the owner lets them edit', async () => {
  const { rest, engine } = await openList({ role: 'viewer' }, [makeRecord('s', 'Tent', { laneId: 'buy' })]);
  expect(says()).toContain('You can view this list. The owner can change that.');
  expect(button('Mark done')).toHaveProperty('disabled', true);
  expect(button('Only people who can edit can pin')).toHaveProperty('disabled', true);
  expect([row('Tent').draggable, buttonsNamed('Add task to To buy').length]).toEqual([false, 0]);
  press('Tent');
  for (const name of ['Done', 'Name', 'Scheduled', 'Notes']) expect(field(name).disabled, name).toBe(true);
  expect(says()).toContain('You can view this task. The owner can let you edit.');
  press('Comments');
  expect(document.querySelector('[aria-label="Comment"]')).toBeNull();
  await rest('PATCH', 'share_members', { role: 'participant', perms: { edit: true } });
  await engine.run();
  await expect.poll(() => [field('Done').disabled, field('Name').disabled]).toEqual([false, false]);
  write('Comment', 'Which one?');
  press('Close');
  expect(toastText()).toContain('Your comment isn’t sent yet.');
});

test('Enter adds a task under the name that was typed, and closes the sheet', async () => {
  const { find } = await openList({});
  press('Add task to To buy');
  write('Name', ' Tickets for Friday 2pm ').focus();
  await userEvent.keyboard('{Enter}');
  expect(toastText()).toBe('Task added');
  expect(document.querySelector('[role="dialog"]')).toBeNull();
  await vi.waitFor(() => expect(find('Tickets for Friday 2pm')).toMatchObject({ scheduledFor: null }));
});

test('a participant completes, moves and adds tasks, and is told what needs more rights', async () => {
  const { find } = await openList({}, [makeRecord('s', 'Tent', { laneId: 'buy' })]);
  drag(row('Tent'), column('Now'));
  expect(toastText()).toBe('Only people who can edit can move a task to Now.');
  await settled();
  drag(row('Tent'), column('Done'));
  await expect.poll(() => column('Done').textContent).toContain('Tent');
  expect(find('Tent')).toMatchObject({ status: 'done', laneId: 'buy' });

  press('Add task to To buy');
  press('Save');
  expect(says()).toContain('Give it a name.');
  expect(document.querySelector('[aria-label^="Assigned to"]')).toBeNull();
  write('Name', ' Ferry ');
  write('Start time', '09:30');
  // The sheet is closed by mistake.
  press('Close');
  press('Undo');
  press('Save');
  await expect.poll(() => column('To buy').textContent).toContain('Ferry');
  expect(find('Ferry')).toMatchObject({ laneId: 'buy', scheduledFor: todayKey(), scheduledStart: '09:30' });
  expect(Object.keys(find('Ferry') ?? {})).not.toContain('starred');
});

test('a tick leaves a task in its column, also when it is taken back later', async () => {
  const tent = makeRecord('s', 'Tent', { laneId: 'now', scheduledFor: todayKey() });
  const { engine, find } = await openList({}, [tent]);
  press('Mark done');
  await expect.poll(() => engine.st.records.s?.[0]?.data).toMatchObject({ status: 'done', laneId: 'now' });
  drawNow();
  press('Mark not done');
  expect(find('Tent')).toMatchObject({ status: 'open', laneId: 'now' });
});

test('Ctrl+Z leaves what was done on a shared list, says so once, and then goes on in the own plan', async () => {
  const records = ['Tent', 'Mug'].map((title) => makeRecord('s', title, { laneId: 'buy' }));
  const { store, engine, find } = await openList({}, records);
  engine.onActing = noteDoneOnShare;
  store.batch('Added a task', () => store.addTask('Pay the rent'));
  await settled();
  for (const title of ['Tent', 'Mug']) {
    press('Mark done', row(title));
    await expect.poll(() => find(title)).toMatchObject({ status: 'done' });
  }
  const undo = () => {
    undoNewest({ store, current: 'shared', query: 's', go: vi.fn(), toast: shellToast(store) });
    return [toastText(), store.data.tasks.length];
  };
  expect(undo()).toEqual(['What you did on “Trip” can’t be undone here.', 1]);
  expect(undo()).toEqual(['Undone — added a task.', 0]);
  expect(['Tent', 'Mug'].map((title) => find(title))).toMatchObject([{ status: 'done' }, { status: 'done' }]);
});

test('a screen reader tells whose tick has the focus, and which task was ticked', async () => {
  await openList({}, [makeRecord('s', 'Tent', { laneId: 'buy' })]);
  expect(button('Mark done').closest('[role="group"]')?.ariaLabel).toBe('Tent');
  press('Mark done');
  await expect.poll(() => document.querySelector('.spoken')?.textContent).toBe('Marked done: Tent');
});

test('who deletes a task by one press reads which one it was', async () => {
  await openList({ role: 'coowner' }, [makeRecord('s', 'Tent', { laneId: 'buy' })]);
  press('Delete: Tent');
  await expect.poll(toastText).toBe('Deleted “Tent”');
});

test('a task can be dragged on right after it was ticked', async () => {
  const tent = makeRecord('s', 'Tent', { laneId: 'now', scheduledFor: todayKey() });
  const { find } = await openList({}, [tent]);
  press('Mark done');
  drag(row('Tent'), column('To buy'));
  expect(find('Tent')).toMatchObject({ status: 'open', laneId: 'buy' });
});

test('what somebody else has done or deleted during a press is left as it is', async () => {
  const open = { laneId: 'now', scheduledFor: todayKey() };
  const done = { status: 'done', doneAt: '2026-01-05T09:00:00.000Z', laneId: 'done' } as const;
  const records = ['Tent', 'Mug'].map((title) => makeRecord('s', title, open));
  const { rest, engine, find } = await openList({}, records);
  const by = (type: string) => document.body.dispatchEvent(new PointerEvent(type, { bubbles: true }));
  const change = async (title: string, changes: object) => {
    await rest('PATCH', `shared_records?record_id=eq.r-${title}`, changes);
    await engine.run();
  };
  by('pointerdown');
  await change('Tent', { data: { ...find('Tent'), ...done } });
  await change('Mug', { deleted_at: done.doneAt });
  row('Tent').querySelector<HTMLElement>('.tick')?.click();
  drag(row('Mug'), column('To buy'));
  expect([find('Tent'), find('Mug'), toastText()]).toMatchObject([done, undefined, undefined]);
});

test.each(['participant', 'coowner'] as const)(
  'a %s who drops a task on a column that nobody can fill reads why',
  async (role) => {
    const { rest, engine } = await openList({ role }, [makeRecord('s', 'Tent', { laneId: 'buy' })]);
    const late = { id: 'late', name: 'Late', order: 3, rule: 'overdue' };
    for (const [name, meta] of [
      ['Late', { lanes: [...lanes, late] }],
      ['Overdue', { lanes, look: { group: 'due' } }],
    ] as const) {
      await rest('PATCH', 'shares', { meta });
      await engine.run();
      await expect.poll(() => column(name)).not.toBeNull();
      drag(row('Tent'), column(name));
      expect(toastText()).toContain('Nothing can be put into being overdue');
      await settled();
      removeToasts();
    }
  },
);

test('a new task gets what its column asks for, and none is offered where it could not come', async () => {
  const rules = ['today', 'later', 'pinned', 'nodate', 'overdue', 'repeating', 'filter'];
  const smart = rules.map((rule, order) => ({ id: rule, name: rule, order: order + 3, rule }));
  const { rest, engine, find } = await openList({});
  await rest('PATCH', 'shares', { meta: { lanes: [...lanes, ...smart] } });
  await engine.run();
  await expect.poll(() => column('filter')).not.toBeNull();
  const offered = rules.filter((name) => buttonsNamed(`Add task to ${name}`).length > 0);
  expect(offered).toEqual(['today', 'later', 'pinned', 'nodate']);
  for (const name of offered) {
    press(`Add task to ${name}`);
    write('Name', `Tent ${name}`);
    press('Save');
  }
  expect(offered.map((name) => find(`Tent ${name}`))).toMatchObject([
    { scheduledFor: todayKey() },
    { scheduledFor: addDays(todayKey(), 1) },
    { scheduledFor: null, starred: true },
    { scheduledFor: null },
  ]);

  // Whoever chooses another day in the sheet gets that.
  press('Add task to today');
  write('Name', 'Stove');
  write('Scheduled', nextMonth).blur();
  press('Save');
  expect(find('Stove')).toMatchObject({ scheduledFor: nextMonth });
});

test('if a change is refused, the person reads that the task stays as it was, and not that the change was made', async () => {
  const { rest } = await openList({ perms: { delete: true, edit: true } }, [
    makeRecord('s', 'Tent', { laneId: 'buy' }),
  ]);
  const said = 'You can’t do that here any more.';
  // The owner has just taken the rights away, and this device doesn't know yet.
  const answer = rest.getMockImplementation();
  rest.mockImplementation(async (method, ...request) => {
    if (method === 'PATCH') throw new SupabaseError('You may not do this here.', 403);
    return answer?.(method, ...request);
  });
  const refuses = async (act: () => void) => {
    act();
    await expect.poll(toastText).toBe(`“Tent” stays as it was. ${said}`);
    expect([column('To buy').textContent?.includes('Tent'), buttonsNamed('Undo')]).toEqual([true, []]);
    removeToasts();
  };
  await refuses(() => press('Delete: Tent'));
  await refuses(() => drag(row('Tent'), column('Done')));
  await settled();
  press('Tent');
  press('Details');
  await refuses(() => choose('Impact', 'High'));
  expect(field('Impact').value).toBe('low');
  await refuses(() => field('Done').click());
  expect(field('Done')).toHaveProperty('checked', false);
});

test('a notice opens its task, also if that is still loading', async () => {
  const { engine, rest } = await openList({});
  await rest('POST', 'shared_records', makeRecord('s', 'Tent'));
  openSharedTask('s', 'r-Tent');
  await engine.run();
  await expect.poll(() => document.querySelector('[role="dialog"]')?.ariaLabel).toBe('Tent');
});

test('a notice about a task that has moved away says so', async () => {
  const { engine, rest } = await openList({}, [makeRecord('s', 'Tent')]);
  await rest('PATCH', 'shared_records?record_id=eq.r-Tent', { deleted_at: '2026-03-04T10:00:00Z' });
  await engine.run();
  openSharedTask('s', 'r-Tent');
  expect(toastText()).toBe('“Tent” is no longer here.');
});

test('a window whose task was moved to another list in the meantime closes and says so', async () => {
  const { rest, find } = await openList({ perms: { edit: true } }, [
    makeRecord('s', 'Tent', { laneId: 'buy' }),
  ]);
  const isOpen = () => document.querySelector('[role="dialog"]') !== null;
  press('Tent');
  await rest('PATCH', 'shared_records?record_id=eq.r-Tent', { deleted_at: '2026-03-04T10:00:00Z' });
  // This device learns of it by the answer.
  const answer = rest.getMockImplementation();
  rest.mockImplementation(async (method, path, body) =>
    method === 'PATCH' ? [] : answer?.(method, path, body),
  );
  field('Done').click();
  await expect.poll(isOpen).toBe(false);
  expect([find('Tent'), toastText()]).toEqual([undefined, '“Tent” is no longer here.']);
});

test('who writes in a task that somebody deletes can finish there, and gets back every word', async () => {
  const { engine, rest, find } = await openList({ perms: { edit: true } }, [
    makeRecord('s', 'Tent', { laneId: 'buy' }),
  ]);
  const returned = vi.fn();
  engine.onRefused = ({ change }, reason) => returned(change.data, reason);
  press('Tent');
  press('Details');
  await userEvent.click(field('Notes'));
  await userEvent.keyboard('Two');
  const others = async (deletedAt: string | null) => {
    const change = { deleted_at: deletedAt, updated_by: ben, writes: [] };
    const rows = await rest('PATCH', 'shared_records?record_id=eq.r-Tent', change);
    engine.takeRows('s', rows as SharedRecord[]);
    engine.emit();
  };
  await others('2026-03-04T10:00:00Z');
  const reason = 'ben has deleted “Tent”.';
  await expect.poll(() => document.querySelector('[role="dialog"]')?.textContent).toContain(reason);
  await userEvent.keyboard(' seats');
  await vi.waitFor(() => expect(returned).toHaveBeenLastCalledWith({ note: 'Two seats' }, reason));
  field('Notes').blur();
  await settled();
  expect(field('Notes').value).toBe('Two seats');

  // If it is restored while they are writing, their words are in it again.
  await userEvent.click(field('Notes'));
  await userEvent.keyboard(' left');
  await vi.waitFor(() => expect(returned).toHaveBeenLastCalledWith({ note: 'Two seats left' }, reason));
  await others(null);
  await expect.poll(() => find('Tent')).toMatchObject({ note: 'Two seats left' });
  expect(field('Notes').value).toBe('Two seats left');
});

test('who may no longer write keeps every word in its place, and it is saved beside those of others once they may again', async () => {
  const { engine, rest, find } = await openList({ perms: { edit: true } }, [
    makeRecord('s', 'Tent', { laneId: 'buy' }),
  ]);
  const allow = async (edit: boolean) => {
    await rest('PATCH', 'share_members', { perms: { edit } });
    await engine.run();
  };
  press('Tent');
  press('Details');
  await userEvent.click(field('Notes'));
  await userEvent.keyboard('Two');
  await expect.poll(() => find('Tent')).toMatchObject({ note: 'Two' });
  // The account knows it first.
  const answer = rest.getMockImplementation();
  rest.mockImplementation(async (method, path, body) => {
    if (path.startsWith('shared_records') && method === 'PATCH') throw new SupabaseError('refused', 403);
    return answer?.(method, path, body);
  });
  const refused = vi.fn();
  engine.onRefused = ({ change }) => refused(change.data?.note);
  await userEvent.keyboard(' seats');
  await vi.waitFor(() => expect(refused).toHaveBeenLastCalledWith('Two seats'));
  await allow(false);
  await userEvent.keyboard(' left');
  await vi.waitFor(() => expect(refused).toHaveBeenLastCalledWith('Two seats left'));
  field('Notes').blur();
  await expect.poll(() => field('Notes').readOnly).toBe(true);
  expect([field('Notes').value, find('Tent')]).toMatchObject(['Two seats left', { note: 'Two' }]);
  if (answer) rest.mockImplementation(answer);
  // Somebody else writes there meanwhile.
  const data = { ...find('Tent'), note: 'Two\nBring pegs' };
  await rest('PATCH', 'shared_records?share_id=eq.s&record_id=eq.r-Tent', { data });
  await allow(true);
  await expect.poll(() => find('Tent')).toMatchObject({ note: 'Two seats left\nBring pegs' });
});

test('a comment that somebody has begun when they lose the right to send it can still be copied', async () => {
  const { engine, rest } = await openList({ perms: { edit: true } }, [makeRecord('s', 'Tent')]);
  press('Tent');
  press('Comments');
  write('Comment', 'Which one?').blur();
  await rest('PATCH', 'share_members', { perms: { edit: false } });
  await engine.run();
  await expect.poll(() => field('Comment').readOnly).toBe(true);
  expect([field('Comment').value, buttonsNamed('Comment')]).toEqual(['Which one?', []]);
  press('Close');
  await expect.poll(toastText).toMatch(/Not saved: “Which one\?”\s*You can’t do that here any more\./);
  press('Drop');
});

test('a task is moved by keys as far as the person has the rights, past columns that nobody can fill', async () => {
  const { rest, engine, find } = await openList({}, [makeRecord('s', 'Tent', { laneId: 'buy' })]);
  const late = { id: 'late', name: 'Late', order: 0.5, rule: 'overdue' };
  await rest('PATCH', 'shares', { meta: { lanes: [...lanes, late] } });
  await engine.run();
  await expect.poll(() => column('Late')).not.toBeNull();
  const go = (key: string) =>
    button('Tent').dispatchEvent(new KeyboardEvent('keydown', { key, altKey: true, bubbles: true }));
  button('Tent').focus();
  go('ArrowRight');
  expect(toastText()).toBe('Only people who can edit can move a task to Now.');
  expect(find('Tent')).toMatchObject({ status: 'open', laneId: 'buy' });

  await rest('PATCH', 'share_members', { perms: { edit: true } });
  await engine.run();
  drawNow();
  button('Tent').focus();
  for (const [key, status, laneId] of [
    ['ArrowRight', 'open', 'now'],
    ['ArrowRight', 'done', 'now'],
    ['ArrowLeft', 'open', 'now'],
    ['ArrowLeft', 'open', 'buy'],
  ] as const) {
    go(key);
    await expect.poll(() => find('Tent')).toMatchObject({ status, laneId });
    await expect.poll(() => document.activeElement).toBe(button('Tent'));
  }
});

test('a task that keeps the column of its own list on a shared goal says so, and is not taken on to the done column', async () => {
  const { rest, engine, find } = await openList({}, [makeRecord('s', 'Tent', { laneId: 'ln-own' })]);
  const plain = lanes.filter(({ rule }) => !rule);
  await rest('PATCH', 'shares', { board_kind: 'goal', meta: { lanes: plain } });
  await engine.run();
  await expect.poll(() => column('Now')).toBeNull();
  const byKey = () => {
    button('Tent').focus();
    const key = { key: 'ArrowRight', altKey: true, bubbles: true };
    button('Tent').dispatchEvent(new KeyboardEvent('keydown', key));
  };
  for (const move of [byKey, () => drag(row('Tent'), column('To buy'))]) {
    removeToasts();
    move();
    expect(toastText()).toBe('It has a column on its own list, and stays there.');
    expect(find('Tent')).toMatchObject({ status: 'open', laneId: 'ln-own' });
  }
});

test('grouped by time of day, a task stands where the person’s own times put it, and a time comes with a day', async () => {
  const records = [
    makeRecord('s', 'Tent', { scheduledFor: nextMonth }),
    makeRecord('s', 'Mug'),
    makeRecord('s', 'Map', { scheduledFor: nextMonth, scheduledStart: '16:45' }),
  ];
  const { store, rest, engine, find } = await openList({ perms: { edit: true } }, records);
  store.updateSettings({ dayTimes: { morning: '08:00', afternoon: '12:30', evening: '16:30' } });
  await rest('PATCH', 'shares', { meta: { lanes, look: { group: 'time' } } });
  await engine.run();
  await expect.poll(() => column('Evening')?.textContent).toContain('Map');
  for (const title of ['Tent', 'Mug']) {
    drag(row(title), column('Evening'));
    await settled();
  }
  await expect.poll(() => column('Evening').textContent).toMatch(/Tent.*Mug|Mug.*Tent/);
  expect(find('Tent')).toMatchObject({ scheduledFor: nextMonth });
  expect(find('Mug')).toMatchObject({ scheduledFor: todayKey() });
});

test('a co-owner changes the columns and the grouping for everybody', async () => {
  const { engine, find } = await openList({ role: 'coowner' }, [
    makeRecord('s', 'Tent', { laneId: 'buy', scheduledFor: nextMonth }),
  ]);
  const names = () => engine.share('s')?.meta.lanes?.map(({ name }) => name);
  press('Move this column left', column('To buy'));
  expect(names()).toEqual(['To buy', 'Now', 'Done']);
  press('Move this column right', column('To buy'));
  expect(names()).toEqual(['Now', 'To buy', 'Done']);
  await settled();
  press('To buy Column Settings');
  await expect.poll(() => buttonsNamed('Delete column')).toHaveLength(1);
  write('Name', 'Shopping').dispatchEvent(new Event('change'));
  await expect.poll(names).toEqual(['Now', 'Shopping', 'Done']);
  press('Delete column');
  expect(names()).toEqual(['Now', 'Done']);
  press('+ Column');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => document.activeElement).toHaveProperty('value', 'New column');
  await userEvent.keyboard('Food{Enter}');
  await expect.poll(names).toEqual(['Now', 'Done', 'Food']);
  await settled();

  press('Group & Sort');
  press('Scheduled date');
  await expect.poll(() => column('Today')).not.toBeNull();
  drag(row('Tent'), column('Later'));
  expect(find('Tent')).toMatchObject({ scheduledFor: nextMonth });
  await settled();
  drag(row('Tent'), column('Today'));
  expect(find('Tent')).toMatchObject({ scheduledFor: todayKey() });
});

test('a co-owner can remove all columns but the last', async () => {
  await openList({ role: 'coowner' });
  for (const name of ['Now', 'Done']) press(`Remove ${name}. Nothing in it is deleted.`);
  await expect.poll(() => column('Done')).toBeNull();
  expect(buttonsNamed('Remove To buy. Nothing in it is deleted.')).toEqual([]);
  press('To buy Column Settings');
  await expect.poll(() => document.querySelector('.column-settings')).not.toBeNull();
  expect(buttonsNamed('Delete column')).toEqual([]);
});

test('a column that a co-owner moves by its arrow stays under the pointer, where the next press moves it on', async () => {
  await browser.viewport(500, 900);
  const { store, rest } = await openList({ role: 'coowner' });
  store.updateSettings({ listLook: { 'shared:s': { width: 'scroll' } } });
  await new Promise<void>(afterTwoFrames);
  column('Now').scrollIntoView({ inline: 'start' });
  await new Promise<void>(afterTwoFrames);
  const arrow = () => column('Now').querySelector<HTMLElement>('.bcol-move');
  const before = arrow()?.getBoundingClientRect().x;
  // The server takes its time.
  rest.mockImplementationOnce(() => new Promise(() => undefined));
  arrow()?.click();
  await new Promise<void>(afterTwoFrames);
  expect(column('Now').nextElementSibling).toBe(column('To buy'));
  expect(arrow()?.getBoundingClientRect().x).toBe(before);
});

test('a column that a co-owner has removed can be put back, with its tasks', async () => {
  await openList({ role: 'coowner' }, [makeRecord('s', 'Tent', { laneId: 'buy' })]);
  const labels = () => [...document.querySelectorAll('.bcol')].map(({ ariaLabel }) => ariaLabel);
  press('Remove To buy. Nothing in it is deleted.');
  await expect.poll(toastText).toContain('Removed “To buy”');
  expect(labels()).toEqual(["Doesn't fit", 'Now', 'Done']);
  press('Undo');
  await expect.poll(labels).toEqual(['To buy', 'Now', 'Done']);
  expect(column('To buy').textContent).toContain('Tent');
});

test('columns stay folded, and keep showing their done tasks', async () => {
  const done = ['Bread', 'Milk'].map((title) => makeRecord('s', title, { laneId: 'buy', status: 'done' }));
  const { store, page } = await openList({}, done);
  store.updateSettings({ listLook: { 'shared:s': { width: 'scroll' } } });
  // The tasks belong to another column, but the column for done tasks shows them.
  expect(column('Done').textContent).toContain('Bread');
  press('Fold Done');
  expect(column('Done').className).toContain('is-folded');
  expect(store.data.settings.listLook).toEqual({ 'shared:s': { width: 'scroll', folded: ['done'] } });
  press('Trip Settings');
  choose('Appear in Lists', 'Yes');
  choose('In my Today and All tasks', 'All its tasks');
  expect(store.data.settings).toMatchObject({ sharedAppear: { s: ['lists'] }, sharedTasks: { s: 'all' } });
  press('Copy to my Orvane');
  expect(page.at).toBe(`list?${store.data.lists.at(-1)?.id}`);
});

test("a comment mentions people by their address, and isn't lost if somebody else saves first", async () => {
  const { rest, find } = await openList({ perms: { edit: true } }, [makeRecord('s', 'Tent')]);
  press('Tent');
  press('Comments');
  // The server has saved nothing, because the task has a newer revision.
  rest.mockImplementationOnce(async () => []);
  write('Comment', '@ben, which one?');
  press('Comment');
  await expect
    .poll(() => find('Tent'))
    .toMatchObject({
      comments: [{ text: '@ben, which one?', mentions: ['ben@example.org'], by: { uid: me } }],
    });
});

test('a comment on a shared task is deleted after a question, because nobody can bring it back', async () => {
  const comment = {
    id: 'c',
    at: '2026-01-05T09:00:00.000Z',
    by: { uid: ben, name: 'ben' },
    text: 'Which one?',
  };
  const { find } = await openList({ role: 'coowner' }, [makeRecord('s', 'Tent', { comments: [comment] })]);
  press('Tent');
  press('Comments 1');
  press('Delete');
  expect(find('Tent')).toMatchObject({ comments: [comment] });
  press('Yes, delete');
  await expect.poll(() => find('Tent')).toMatchObject({ comments: [{ id: 'c', text: '' }] });
});

test('a comment that the person may no longer write is given back with the reason, until it is saved after all', async () => {
  const { rest, engine } = await openList({ perms: { edit: true } }, [makeRecord('s', 'Tent')]);
  const allow = async (edit: boolean) => {
    await rest('PATCH', 'share_members', { perms: { edit } });
    await engine.run();
  };
  press('Tent');
  press('Comments');
  await userEvent.click(field('Comment'));
  await userEvent.keyboard('Which one?');
  await allow(false);
  press('Comment');
  await expect.poll(toastText).toMatch(/Not saved: “Which one\?”\s*You can’t do that here any more\./);
  await allow(true);
  await expect.poll(() => button('Comment')).toBeDefined();
  expect(field('Comment').value).toBe('Which one?');
  press('Comment');
  await expect.poll(toastText).toBeUndefined();
});

test("an invited person who hasn't joined sees nothing of the list yet", async () => {
  await openList({ status: 'invited' }, [makeRecord('s', 'Tent', { laneId: 'buy' })]);
  expect(says()).toContain('This list isn’t shared with you, or it’s still loading.');
});

test('a list that its owner has deleted says so, and leaving it leads back to the other shared items', async () => {
  const { engine, page } = await openList({});
  engine.changeShare('s', { meta: { gone: true } });
  await expect
    .poll(says)
    .toContain('ben@example.org deleted this list. If they restore it, it comes back here.');
  press('Leave this list');
  press('Yes, leave');
  await expect.poll(() => page.at).toBe('shared?');
  expect(says()).toContain('Nothing has been shared with you yet.');
});
