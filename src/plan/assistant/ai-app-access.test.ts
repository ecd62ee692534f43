/*
 * Checks how a grant turns into a level: it is capped by what the area allows, and "read" stands
 * in for a grant that isn't a known level.
 */
import { expect, test } from 'vitest';
import { type AiAppAccess, type AiAppArea, type AiAppLevel, aiAppAreaLevel } from './ai-app-access.ts';

// A scope of "none" still gives "read"; hiding takes a custom "none".
test.each<[AiAppAccess, AiAppArea, AiAppLevel]>([
  [{}, 'tasks', 'read'],
  [{ scope: 'write' }, 'tasks', 'write'],
  [{ scope: 'write' }, 'pillars', 'read'],
  [{ scope: 'none' }, 'tasks', 'read'],
  [{ scope: 'custom', kinds: { tasks: 'none', notes: 'all', events: 'write' } }, 'tasks', 'none'],
  [{ scope: 'custom', kinds: { tasks: 'none', notes: 'all', events: 'write' } }, 'notes', 'read'],
  [{ scope: 'custom', kinds: { tasks: 'none', notes: 'all', events: 'write' } }, 'events', 'read'],
  [{ scope: 'custom', kinds: null }, 'goals', 'read'],
])('with %j, an AI app may %s: %s', (access, area, level) => {
  expect(aiAppAreaLevel(access, area)).toBe(level);
});
