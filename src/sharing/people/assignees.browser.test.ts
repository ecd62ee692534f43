import { afterEach, expect, test, vi } from 'vitest';
import { appendChildren } from '#foundation/ui/element.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, press, pressKey, toastText, write } from '#kit/screen.ts';
import { ben, makeMember, makeShare, startSharing } from '#kit/sharing.ts';
import { makeStore } from '#kit/stores.ts';
import '#sharing/people-to-mention.ts';
import { threadAccess } from '#tasks/window/item-thread.ts';
import { openAssigneeEditor } from './assignee-editor.ts';
import { assigneeChip, assigneeFace, assigneeHue, assigneeInitials } from './assignee-face.ts';
import { planTaskAssigneeField, sharedTaskAssigneeField } from './assignee-fields.ts';
import { planTaskAssigneeOption } from './assignee-options.ts';
import { renderAssigneeSettings } from './assignee-settings.ts';
import { pictureToAvatar } from './square-picture.ts';

afterEach(() => document.body.replaceChildren());

const may = { id: 'may', name: 'Aunt May', description: 'Baker' };
const team = { id: 'team', name: 'Design' };
const task = { assignee: 'ca:may', listId: 'l-home' };

function makePlanStore() {
  const lists = [makeList('Home'), makeList('Steps', { goalId: 'g' }), makeList('Away')];
  return makeStore({ lists, tasks: [makeTask('Bake', task)], settings: { assignees: [may, team] } });
}
type Store = ReturnType<typeof makePlanStore>;

/** Shows the assignee field of the first task, and keeps it up to date. */
function showField(store: Store) {
  const draw = () => store.data.tasks.map((task) => planTaskAssigneeField(store, task));
  document.body.replaceChildren(followedDiv('', draw));
}
const offered = () => [...document.querySelectorAll('.as-list > *')].map(({ textContent }) => textContent);
const assigned = (store: Store) => store.data.tasks[0]?.assignee;

test('a face has the initials and the colour of its name, and loads no picture from the web', () => {
  const names = ['design', 'ben.k@example.org', 'Aunt  May Parker', '🦊 fox', '', '@x'];
  expect(names.map(assigneeInitials)).toEqual(['D', 'BK', 'AM', '🦊F', '?', '?']);
  expect([assigneeHue('Design'), assigneeHue('design')]).toEqual([45, 45]);
  const pictures = ['data:image/png;base64,AAAA', 'https://example.org/spy.png'];
  expect(pictures.map((image) => assigneeFace({ ...may, image }).querySelector('img') !== null)).toEqual([
    true,
    false,
  ]);
});

test('a task can be assigned to custom assignees, to a new one, and to nobody', () => {
  const store = makePlanStore();
  showField(store);
  press('Assigned to: Aunt May');
  expect(offered()).toEqual(['Custom assignees', 'Aunt MayBaker', 'Design']);
  write('Type a name', ' BAK');
  expect(offered()).toEqual(['Custom assignees', 'Aunt MayBaker', '+ New custom assignee “BAK”']);
  write('Type a name', 'design');
  pressKey('Enter');
  expect(assigned(store)).toBe('ca:team');
  press('Assigned to: Design');
  write('Type a name', 'Uncle  Bo ');
  expect(offered()).toEqual(['No one called “Uncle Bo” yet.', '+ New custom assignee “Uncle Bo”']);
  pressKey('Enter');
  press('Save');
  expect(planTaskAssigneeOption(store.data, store.data.tasks[0] ?? task)?.name).toBe('Uncle Bo');
  press('Assigned to: Uncle Bo');
  press('Nobody');
  expect(assigned(store)).toBeNull();
  store.undo();
  expect(assigned(store)).not.toBeNull();
});

test('on a shared list, a task can be assigned to its members, and to a custom assignee once the list has it', async () => {
  const store = makePlanStore();
  const list = makeShare('s', 'l-home', { meta: { assignees: [{ id: 'cleo', name: 'Cleo' }] } });
  const { engine, rest } = await startSharing(
    store,
    [list],
    [makeMember('s', 'ben@example.org', { user_id: ben, role: 'coowner' })],
  );
  showField(store);
  // Dora joins while the task's window is open.
  engine.st.members.push(makeMember('s', 'dora@example.org', { user_id: 'u-dora' }));
  press('Assigned to: Aunt May');
  expect(offered()).toEqual([
    'People on this list',
    'MeOwner',
    'ben@example.orgCo-owner',
    'dora@example.org',
    'Custom assignees',
    'Cleo',
    'Yours, adds it to this list',
    'Aunt MayBaker',
    'Design',
  ]);
  rest.mockRejectedValueOnce(new Error('offline'));
  press('Design');
  await vi.waitFor(() => expect(engine.lastError).toBe('offline'));
  expect(assigned(store)).toBe('ca:may');

  press('Assigned to: Aunt May');
  press('Design');
  await vi.waitFor(() => expect(assigned(store)).toBe('ca:team'));
  expect(engine.assigneesOf('s').at(-1)).toEqual({ ...team, by: 'me@example.org' });
  press('Assigned to: Design');
  press('ben@example.orgCo-owner');
  expect(assigned(store)).toBe(ben);
  expect(assigneeChip(planTaskAssigneeOption(store.data, { ...task, assignee: ben }))?.title).toBe(
    'Assigned to ben@example.org',
  );
});

test('a task of a shared goal can be assigned to the members of the goal, and mention them, whatever list it is on', async () => {
  const store = makePlanStore();
  const goal = makeShare('s', 'g', { board_kind: 'goal' });
  await startSharing(store, [goal], [makeMember('s', 'ben@example.org', { user_id: ben })]);
  const ofGoal = { listId: 'l-away', goalId: 'g', assignee: ben };
  expect(planTaskAssigneeOption(store.data, ofGoal)?.name).toBe('ben@example.org');
  expect(planTaskAssigneeOption(store.data, { ...ofGoal, goalId: null })).toBeUndefined();
  const { id } = store.addTask('Train', ofGoal);
  threadAccess(store, 'task', id).add?.('Ready, @ben?');
  expect(store.threadOf('task', id)?.comments).toMatchObject([{ mentions: ['ben@example.org'] }]);
});

test('tasks of others are assigned to their members, and only managers can add custom assignees', async () => {
  const theirs = { owner_id: ben, owner_email: 'ben@home.example' };
  const { engine } = await startSharing(
    makePlanStore(),
    [makeShare('s', 'l', theirs), makeShare('c', 'l', theirs)],
    [
      makeMember('s', 'me@example.org', { user_id: 'u-me' }),
      makeMember('c', 'me@example.org', { id: 'm-c', user_id: 'u-me', role: 'coowner' }),
    ],
  );
  const set = vi.fn();
  const open = (shareId: string) => {
    const field = sharedTaskAssigneeField(engine, shareId, { ref: ben, editable: true, set });
    appendChildren(document.body, [field]);
    field.click();
    return offered();
  };
  const people = ['People on this list', 'ben@home.exampleOwner'];
  expect(open('s')).toEqual([...people, 'Me']);
  expect(buttonsNamed('+ New custom assignee')).toEqual([]);
  write('Type a name', 'me');
  pressKey('Enter');
  expect(set).toHaveBeenLastCalledWith('u-me');
  expect(open('c')).toContain('Yours, adds it to this list');
});

test('a custom assignee has a unique name and a small picture', async () => {
  const store = makePlanStore();
  const onSaved = vi.fn();
  const message = () => document.querySelector('.as-message')?.textContent;
  openAssigneeEditor(store, { name: 'x', onSaved });
  write('Name', ' ');
  press('Save');
  expect(message()).toBe('Give it a name.');
  write('Name', 'aunt may');
  press('Save');
  expect(message()).toBe('You already have Aunt May.');
  expect(onSaved).not.toHaveBeenCalled();

  openAssigneeEditor(store, { existing: may, onSaved });
  write('Description', '');
  // On another device.
  store.updateAssignee('may', { name: 'May' });
  press('Save');
  expect(onSaved).toHaveBeenCalledWith('may');
  expect(store.data.settings.assignees?.[0]).toEqual({ id: 'may', name: 'May' });

  const canvas = Object.assign(document.createElement('canvas'), { width: 300, height: 100 });
  const file = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
  expect(await pictureToAvatar(file ?? new Blob())).toMatch(/^data:image\/jpeg;base64,/);
  await expect(pictureToAvatar(new Blob(['words']))).rejects.toThrow('Not a picture');
});

test('what was entered for a custom assignee can be brought back after closing the editor', () => {
  const store = makePlanStore();
  openAssigneeEditor(store, { existing: may });
  press('Close');
  expect(toastText()).toBeUndefined();
  openAssigneeEditor(store, { existing: may });
  write('Description', 'Bakes on Fridays');
  press('Close');
  expect(toastText()).toBe('Discarded');
  press('Undo');
  press('Save');
  expect(store.data.settings.assignees?.[0]?.description).toBe('Bakes on Fridays');
  expect(toastText()).toBeUndefined();
});

test('when an assignee is deleted, their tasks have none, and Undo restores that', () => {
  const store = makePlanStore();
  document.body.replaceChildren(followedDiv('', () => renderAssigneeSettings(store)));
  expect(document.body.textContent).toContain('1 task');
  press('Delete Aunt May');
  expect(toastText()).toBe('Deleted Aunt May · 1 task back to nobody');
  expect(assigned(store)).toBeNull();
  press('Undo');
  expect(assigned(store)).toBe('ca:may');
  expect(button('Delete Aunt May')).toBeTruthy();
});
