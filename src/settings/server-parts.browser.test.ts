import { afterEach, expect, test } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { makePlan } from '#kit/plans.ts';
import { offeredGroups } from './group-table.ts';

const all = buildConfig.serverParts;
afterEach(() => {
  buildConfig.serverParts = all;
});

test('settings are offered only if the server supports them, and older connections can still be removed', () => {
  const links = { all: 'https://plans.example/api/cal/local/0123.ics' };
  const offered = (parts: string[], plan = makePlan()) => {
    buildConfig.serverParts = parts;
    const groups = offeredGroups(plan, 'connections').map(({ label }) => label);
    return groups.filter((label) => label === 'Calendar links' || label === 'AI apps');
  };
  expect(offered([])).toEqual(['Calendar links', 'AI apps']);
  expect(offered(['ics'])).toEqual(['Calendar links']);
  expect(offered(['none'])).toEqual([]);
  expect(offered(['none'], makePlan({ settings: { calendarFeeds: links } }))).toEqual(['Calendar links']);
});
