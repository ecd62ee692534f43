import { afterEach, expect, test, vi } from 'vitest';
import type { AccountSync } from '#cloud/engines.ts';
import { setChildren } from '#foundation/ui/element.ts';
import { effect } from '#foundation/ui/parts.ts';
import { removeToasts } from '#foundation/ui/toasts.ts';
import { makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, choose, field, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { AiAppChange, ConnectedAiApp } from '#plan/assistant/connected-ai-apps.ts';
import { sharedTaskData } from '#plan/sharing/shared-data.ts';
import { closeAllOverPage } from '#shell/shell-state.ts';
import { agentChanges, connectedAiApps } from './ai-app-lists.ts';
import { aiAppsSummary, renderAiApps } from './ai-apps.ts';

afterEach(() => {
  removeToasts();
  document.body.replaceChildren();
  for (const list of [connectedAiApps, agentChanges]) list.forget();
});

const now = () => new Date().toISOString();

const ada: ConnectedAiApp = {
  id: 'a-1',
  client_name: 'Ada',
  redirect_host: 'ada.example',
  created_at: now(),
  last_used_at: null,
  scope: 'write',
  kinds: null,
};

/** Opens the settings with these AI apps. The backend gives the prepared answers, and its requests are recorded. */
function open(apps: ConnectedAiApp[], changes: AiAppChange[] = []) {
  const store = makeStore({ tasks: [makeTask('Oat milk')] });
  const answers: Record<string, unknown> = {
    agent_list: apps,
    agent_activity_list: changes,
    agent_set_access: true,
    agent_revoke: true,
    agent_activity_undone: true,
  };
  const told: [string, unknown][] = [];
  const sync = {
    configured: true,
    userId: 'ann',
    run: vi.fn(async () => {}),
    async rest(method: string, path: string, body: unknown) {
      const asked = method === 'POST' ? path.replace('rpc/', '') : path;
      if (!asked.endsWith('_list')) told.push([asked, body]);
      if (answers[asked] === undefined) throw new Error('No answer');
      return answers[asked];
    },
  };
  const account = sync as unknown as AccountSync;
  const place = document.createElement('main');
  document.body.append(place);
  const draw = effect(place, () => setChildren(place, renderAiApps(store, account)));
  return { store, sync, account, answers, told, draw };
}

const text = () => document.querySelector('main')?.textContent ?? '';

test('an AI app gets a level for each area, and keeps the old one until the backend has confirmed the change', async () => {
  const { answers, told, account } = open([ada]);
  await vi.waitFor(() => expect(text()).toContain('Adds and changes tasks'));
  expect(aiAppsSummary(account)).toBe('Ada');
  choose('What Ada can do', 'Custom');
  await vi.waitFor(() => expect(toastText()).toBe('Choose a level for each area of Ada below'));
  const kinds = {
    tasks: 'write',
    habits: 'write',
    notes: 'write',
    goals: 'write',
    pillars: 'read',
    events: 'read',
  };
  choose('Ada: Notes', 'Hidden');
  await vi.waitFor(() => expect(toastText()).toBe('Notes: Hidden'));
  expect(text()).toContain('Can’t see notes');
  expect(told.map(([, body]) => body)).toEqual([
    { p_id: 'a-1', p_scope: 'custom', p_kinds: kinds },
    { p_id: 'a-1', p_scope: 'custom', p_kinds: { ...kinds, notes: 'none' } },
  ]);

  answers.agent_set_access = false;
  choose('What Ada can do', 'Read');
  await vi.waitFor(() => expect(toastText()).toBe('Couldn’t change that. Try again.'));
  expect(field('What Ada can do').value).toBe('custom');
});

test('a disconnected AI app can be connected again', async () => {
  const { answers, told, account } = open([ada]);
  await vi.waitFor(() => press('Disconnect'));
  await vi.waitFor(() => expect(toastText()).toBe('Ada disconnected'));
  expect([buttonsNamed('Disconnect'), aiAppsSummary(account)]).toEqual([[], 'None connected']);
  press('Undo');
  await vi.waitFor(() => button('Disconnect'));
  expect(told).toEqual([false, true].map((p_on) => ['agent_revoke', { p_id: 'a-1', p_on }]));
  answers.agent_revoke = undefined;
  press('Disconnect');
  await vi.waitFor(() => expect(toastText()).toBe('Couldn’t disconnect. Try again.'));
  button('Disconnect');
});

test('a change by an AI app is undone, in the plan or on the share to which it belongs', async () => {
  const change = (id: string, undo: AiAppChange['undo']): AiAppChange => ({
    id,
    summary: `Changed ${id}`,
    client_name: 'Ada',
    at: now(),
    undone_at: null,
    undo,
  });
  const taskOnShare = (title: string, note: string) => sharedTaskData(makeTask('Tea', { title, note }));
  const shared = { share_id: 's/1', record_id: 'r-1' };
  const { store, sync, answers, told } = open(
    [ada],
    [
      change('own', { before: { tasks: [makeTask('Oat milk', { title: 'Milk' })] } }),
      change('shared', { shared }),
      change('edited', { shared: { ...shared, before: taskOnShare('Tea', 'Green') } }),
      change('lasting', null),
    ],
  );
  const undoIn = (id: string) =>
    buttonsNamed('Undo', document.querySelector(`[aria-label="Changed ${id}"]`) ?? undefined);
  await vi.waitFor(() => expect(undoIn('own')).toHaveLength(1));
  expect(undoIn('lasting')).toEqual([]);
  // The app's change must be on this device before it is undone.
  let titleWhileSyncing = '';
  sync.run.mockImplementation(async () => {
    titleWhileSyncing = store.data.tasks[0]?.title ?? '';
  });
  // The app has gone on working since the list was loaded.
  const later = change('later', { before: { tasks: structuredClone(store.data.tasks) } });
  answers.agent_activity_list = [later, ...(answers.agent_activity_list as AiAppChange[])];
  store.updateTask(store.data.tasks[0]?.id ?? '', { estimateMin: 45 });
  undoIn('own')[0]?.click();
  expect(undoIn('own')[0]?.matches(':disabled')).toBe(true);
  await vi.waitFor(() => expect(toastText()).toBe('Undone, except for what was changed since'));
  expect([titleWhileSyncing, undoIn('own')]).toEqual(['Oat milk', []]);
  expect(store.data.tasks[0]).toMatchObject({ title: 'Milk', estimateMin: 45 });

  const path = 'shared_records?share_id=eq.s%2F1&record_id=eq.r-1';
  answers[path] = [];
  undoIn('shared')[0]?.click();
  await vi.waitFor(() => expect(toastText()).toContain('your role on the shared list can’t delete'));
  answers[path] = [{}];
  await vi.waitFor(() => expect(undoIn('shared')[0]?.matches(':enabled')).toBe(true));
  undoIn('shared')[0]?.click();
  await vi.waitFor(() => expect(undoIn('shared')).toEqual([]));
  expect(told.at(-2)).toEqual([path, { deleted_at: expect.any(String) }]);

  // Somebody has written in the task since.
  const history = [{ id: 'ch-1', at: now(), by: { name: 'Ben' }, field: 'note', what: '', how: 'edited' }];
  answers[path] = [{ data: { ...taskOnShare('Coffee', 'Green\nTwo bags'), history }, rev: 7 }];
  // Nothing else that they write at this moment is overwritten.
  const asRead = `${path}&rev=eq.7`;
  answers[asRead] = [{}];
  undoIn('edited')[0]?.click();
  await vi.waitFor(() => expect(toastText()).toBe('Undone, except for what was changed since'));
  expect(told.at(-2)).toEqual([asRead, { data: { ...taskOnShare('Tea', 'Green\nTwo bags'), history } }]);
});

test("a list that couldn't be loaded is requested again on the next visit, and never shown to another account", async () => {
  const { answers, sync, draw } = open([ada]);
  await vi.waitFor(() => button('Disconnect'));
  sync.userId = 'ben';
  answers.agent_list = undefined;
  draw();
  expect([buttonsNamed('Disconnect'), text()]).toEqual([[], expect.stringContaining('Loading…')]);
  await vi.waitFor(() => expect(text()).toContain('Couldn’t load the AI apps. Try again in a minute.'));
  answers.agent_list = [];
  closeAllOverPage();
  draw();
  await vi.waitFor(() => expect(text()).not.toContain('Couldn’t load'));
});

test('a newly connected AI app is listed when the person comes back, and can be disconnected', async () => {
  const { answers, draw } = open([]);
  await vi.waitFor(() => expect(text()).not.toContain('Loading…'));
  answers.agent_list = [ada];
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(() => button('Disconnect'));
  answers.agent_list = [];
  closeAllOverPage();
  draw();
  // The previous state is shown until the answer arrives.
  button('Disconnect');
  await vi.waitFor(() => expect(buttonsNamed('Disconnect')).toEqual([]));
});
