import { expect, test } from 'vitest';
import { makeGoal, makePillar } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('check-ins have their own time or the one from the settings, and are removed with their record', () => {
  const store = makeStore({ goals: [makeGoal('Run')], pillars: [makePillar('Home')] });
  expect(store.addCheckIn('goal', 'g-run', 'own')).toMatchObject({ at: '18:00', order: 0 });
  expect(store.addCheckIn('goal', 'g-run', 'own', { at: '07:15' }).at).toBe('07:15');
  expect(store.addCheckIn('pillar', 'p-home', 'morning', { at: '07:15' }).at).toBeNull();
  const [first] = store.data.checkIns;
  store.updateCheckIn(first?.id ?? '', { status: 'paused' });
  expect(store.checkInsFor('goal', 'g-run')).toHaveLength(1);

  store.data.goals = [];
  store.pruneCheckIns();
  expect(store.data.checkIns.map((checkIn) => checkIn.targetId)).toEqual(['p-home']);

  store.setCheckInPrefs({ enabled: true, evening: null });
  expect(store.data.settings.checkIns).toEqual({
    enabled: true,
    morning: '07:30',
    midday: null,
    evening: null,
    weekly: '17:00',
    weeklyDay: 0,
  });
});
