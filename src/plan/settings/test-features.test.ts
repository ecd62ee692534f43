import { afterEach, expect, test, vi } from 'vitest';
import { setExperimentsHook } from '#foundation/build-settings.ts';
import { makePlan } from '#kit/plans.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import {
  experimentalOn,
  experimentalViewBlocked,
  isPageAllowed,
  visibleFieldIds,
  visibleFieldOptions,
} from './test-features.ts';

const plan = (settings: Partial<PlanSettings> = {}) => makePlan({ settings });
const openAt = (address: string) => vi.stubGlobal('location', new URL(address));

afterEach(() => {
  vi.unstubAllGlobals();
  setExperimentsHook(() => false);
});

test('test features need a build or an account that may use them, and the setting', () => {
  openAt('http://localhost/');
  expect([experimentalOn(plan()), experimentalOn(plan({ experimental: false }))]).toEqual([true, false]);

  openAt('https://orvane.example/');
  expect(experimentalOn(plan({ experimental: true }))).toBe(false);
  expect(experimentalViewBlocked(plan(), 'matrix')).toBe(true);
  expect(experimentalViewBlocked(plan(), 'today')).toBe(false);

  setExperimentsHook(() => true);
  expect(experimentalOn(plan())).toBe(true);
});

test('pages and modes of test features close with them', () => {
  expect(isPageAllowed('matrix', 'plan', true)).toBe(true);
  expect(isPageAllowed('matrix', 'plan', false)).toBe(false);
  expect(isPageAllowed('chat', 'coach', false)).toBe(false);
  expect(isPageAllowed('today', undefined, false)).toBe(true);
});

test('pickers leave out the fields that are switched off', () => {
  const options = ['tag', 'stage', 'impact', 'sum', 'due'].map((id) => ({ id, label: id }));
  options[3] = { id: 'sum', label: 'Total IMPACT' };
  const ids = (settings: Partial<PlanSettings>) =>
    visibleFieldOptions(plan(settings), options).map(({ id }) => id);

  openAt('http://localhost/');
  expect(ids({})).toEqual(['stage', 'impact', 'sum', 'due']);
  expect(ids({ impactOn: false, experimental: false })).toEqual(['due']);
  expect(visibleFieldIds(plan({ impactOn: false }), ['tags', 'status', 'impact', 'due'])).toEqual([
    'status',
    'due',
  ]);
});
