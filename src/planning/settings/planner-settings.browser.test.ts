import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { closeSideWindow } from '#foundation/ui/side-window.ts';
import { makeList, makePillar } from '#kit/plans.ts';
import { buttonsNamed, choose, field, press, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import { planReminderSettings } from '#plan/reminders/plan-reminders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openPlannerSettings } from './planner-settings.ts';

beforeEach(() => void vi.stubGlobal('Notification', { permission: 'denied' }));

function open(store: PlanStore, pane: string): void {
  openPlannerSettings(store);
  press(pane);
  onTestFinished(() => {
    closeSideWindow();
    vi.unstubAllGlobals();
  });
}

const isPressed = (name: string) => buttonsNamed(name)[0]?.ariaPressed;

test('the lists that the planner draws from are set for days and weeks together', () => {
  const sources: CalendarSource[] = [{ id: 'c-work', name: 'Work', hue: 0, enabled: true }];
  const store = makeStore({
    calendar: { connectedAs: null, lastSyncedAt: null, lastError: null, sources },
    lists: [makeList('Home'), makeList('Apart', { secluded: true })],
    pillars: [makePillar('Body')],
    settings: { planner: { calendarsOff: ['c-gone'] } },
  });
  open(store, 'Calendars and lists');
  press('Work');
  expect(store.data.settings.planner?.calendarsOff).toEqual(['c-work']);
  // The lists for "Clean up" are chosen further down.
  choose('Lists', 'Pick', document.querySelector('.place-pick') ?? undefined);
  expect(buttonsNamed('Apart')).toEqual([]);
  press('Home');
  press('Body');
  choose('Planned list shows', 'Only these');
  const picked = { boards: 'pick', boardIds: ['l-home'], pillarIds: ['p-body'], todayShows: 'sources' };
  expect(store.data.settings.planViews).toMatchObject({ today: picked, week: { ...picked, span: 'week' } });
});

test('showing the tab for overdue tasks also turns on the search for them', () => {
  const store = makeStore({
    settings: { planner: { tabsOff: ['overdue', 'goals'] }, planViews: { today: { overdue: false } } },
  });
  open(store, 'Tabs');
  expect(field('Overdue').value).toBe('off');
  choose('Overdue', 'Shown');
  expect(field('Overdue').value).toBe('on');
  expect(store.data.settings.planner).toEqual({ tabsOff: ['goals'] });
  expect(store.data.settings.planViews).toMatchObject({ today: { overdue: true }, week: { overdue: true } });
  press('Someday');
  press('Upcoming');
  expect(store.data.settings.planViews?.today).toMatchObject({
    suggested: false,
    noDate: true,
    someday: true,
  });
});

test('reminders to plan are set one by one, even if the browser blocks notifications', async () => {
  const store = makeStore();
  open(store, 'Reminders');
  press('Turn on');
  expect(store.data.settings.reminders?.enabled).toBe(true);
  expect(buttonsNamed('Turn on')).toEqual([]);

  expect(buttonsNamed('First day')).toEqual([]);
  choose('Remind me to plan the month', 'Yes');
  press('Pick a day');
  choose('Day of the month', '15th');
  write('Time', '07:30').blur();
  // This press comes before the window shows the change from the field.
  press('Last day');
  press('Pick a day');
  // The field's change is shown once the press has ended.
  await vi.waitFor(() => expect(field('Time').value).toBe('07:30'));
  choose('Remind me to plan the week', 'Yes');
  press('We');
  expect(isPressed('We')).toBe('true');
  expect(planReminderSettings(store.data)).toMatchObject({
    day: { on: false },
    week: { on: true, weekday: 3, every: 1 },
    month: { on: true, when: 'pick', dom: 15, at: 450 },
  });
});
