import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { drawNow } from '#foundation/ui/redraw.ts';
import { openOnPhone } from '#kit/phone-bridge.ts';
import { makeList } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, buttonsNamed, choose, field, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import { renderSettingsPage } from '#settings/settings-page.ts';
import { registerPages } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openWidget } from './open-widget.ts';

registerPages({ settings: renderSettingsPage });

beforeEach(() => {
  openWidget.value = undefined;
});

const heads = () => [...document.querySelectorAll('.gs-fold')];
const openHeads = () => heads().flatMap((head) => (head.ariaExpanded === 'true' ? [head.textContent] : []));

async function openWithoutWidgets(): Promise<void> {
  openOnPhone();
  openRoomPage(makeStore(), 'settings', 'widgets');
  await vi.waitFor(() => expect(document.body.textContent).toContain('No widgets on this phone'));
}

/** Opens the settings on a phone with widgets of these kinds, numbered from 1. */
async function openWidgets(
  store: PlanStore,
  ...widgets: { kind: string; config?: object }[]
): Promise<{ stored: (id?: number) => Record<string, unknown>; wentHome: () => number }> {
  // Until a phone has answered, the page shows the widgets of the one before.
  await openWithoutWidgets();
  const phone = openOnPhone({
    widgets: widgets.map(({ kind, config }, index) => ({
      ...{ id: index + 1, kind },
      config: JSON.stringify(config ?? {}),
    })),
  });
  openRoomPage(store, 'settings', 'widgets');
  await vi.waitFor(() => expect(heads()).toHaveLength(widgets.length));
  return {
    stored: (id = 1) => JSON.parse(phone.widgets.find((widget) => widget.id === id)?.config ?? '{}'),
    wentHome: () => phone.wentHome,
  };
}

test('the settings of an only widget are open, and the title of another widget on the home screen opens its settings', async () => {
  const store = makeStore();
  await openWidgets(store, { kind: 'schedule' });
  expect(openHeads()).toEqual(['ScheduleOne day']);
  press('ScheduleOne day');
  expect(openHeads()).toEqual([]);

  await openWidgets(store, { kind: 'calendar' }, { kind: 'tasks' }, { kind: 'actions' });
  expect(openHeads()).toEqual([]);
  openWidget.value = 2;
  drawNow();
  expect(openHeads()).toEqual(['Task listToday']);
  openWidget.value = 9;
  drawNow();
  expect(openHeads()).toEqual([]);
});

test('without any widgets, the section says so', openWithoutWidgets);

test('changes are stored on the phone at once, and Save returns to the home screen', async () => {
  const { stored, wentHome } = await openWidgets(makeStore(), { kind: 'tasks', config: { done: true } });
  choose('Theme', 'Paper');
  choose('Group by', 'Pillar');
  const slider = field('Background');
  slider.value = '40';
  slider.dispatchEvent(new Event('change'));
  expect(stored()).toMatchObject({ theme: 'paper', group: 'pillar', opacity: 40, done: true });
  press('Save');
  await vi.waitFor(() => expect(wentHome()).toBe(1));
});

test('a task list shows the selected lists, and selecting all or none includes every list', async () => {
  const lists = [makeList('Home'), makeList('Garden', { order: 1 })];
  const { stored } = await openWidgets(makeStore({ lists }), { kind: 'tasks' });
  press('Home');
  expect(stored().lists).toEqual(['l-garden']);
  press('Garden');
  expect([stored().lists, button('Home').ariaPressed]).toEqual([[], 'true']);
  choose('Show', 'Garden');
  expect([stored().source, buttonsNamed('Home')]).toEqual(['list:l-garden', []]);
});

test('a hidden calendar of another space stays hidden when other calendars are changed', async () => {
  const source = { name: 'Club', hue: 0, enabled: true };
  const store = makeStore({
    spaces: [{ id: 'sp-work', name: 'Work', hue: 0, order: 0, createdAt: '2026-01-01' }],
    calendar: {
      ...{ connectedAs: null, lastSyncedAt: null, lastError: null },
      sources: [
        { ...source, id: 'club', spaceId: 'sp-work' },
        { ...source, id: 'private', name: 'Private' },
      ],
    },
  });
  setCurrentSpace(store.data, 'sp-work');
  onTestFinished(() => void setCurrentSpace(store.data, 'all'));
  const { stored } = await openWidgets(store, { kind: 'schedule', config: { hiddenCals: ['private'] } });
  press('Club');
  expect([stored().hiddenCals, buttonsNamed('Private')]).toEqual([['private', 'club'], []]);
  press('Club');
  expect(stored().hiddenCals).toEqual(['private']);
});

test('a button moves past one whose list is gone, and each button is offered only once', async () => {
  const actions = ['new:task', 'list:l-gone', 'new:note'];
  const { stored } = await openWidgets(makeStore(), { kind: 'actions', config: { actions } });
  const offered = () => [...field<HTMLSelectElement>('Add a button').options].map(({ text }) => text);
  expect(offered()).not.toContain('Note');
  press('Move Note up');
  expect(stored().actions).toEqual(['new:note', 'list:l-gone', 'new:task']);
  press('Remove Note');
  expect(offered()).toContain('Note');
  choose('Add a button', 'Inbox');
  expect(stored().actions).toEqual(['list:l-gone', 'new:task', 'open:inbox']);
});
