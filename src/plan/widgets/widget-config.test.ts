/*
 * Checks that stored settings of any shape come back complete and valid, and that a chosen theme
 * resolves against the application's own theme settings.
 */
import { expect, test } from 'vitest';
import { defaultWidgetConfig, normalizeWidgetConfig } from './widget-config.ts';
import { widgetLook } from './widget-themes.ts';

test('stored settings are repaired field by field', () => {
  const stored = {
    kind: 'note',
    theme: 'true_black',
    opacity: 150,
    lists: 'home',
    tags: null,
    source: 'week',
    done: true,
    noteId: 'n-1',
  };
  // The kind comes from the argument, so the stored 'note' is ignored. A string for lists and a
  // null for tags fall back to empty arrays.
  expect(normalizeWidgetConfig('tasks', stored)).toEqual({
    ...defaultWidgetConfig('tasks'),
    theme: 'mono',
    opacity: 100,
    source: 'week',
    done: true,
  });
  expect(normalizeWidgetConfig('note', { opacity: 37.6, theme: 'neon' })).toMatchObject({
    opacity: 38,
    theme: 'app',
  });
  // Digits in a string are the wrong type and are not parsed, so the default of 92 stays.
  expect(normalizeWidgetConfig('actions', { opacity: '40' }).opacity).toBe(92);
  for (const unreadable of [undefined, null, 'text', 7, []]) {
    expect(normalizeWidgetConfig('calendar', unreadable)).toEqual(defaultWidgetConfig('calendar'));
  }
});

test('widgets do not share the lists in their settings', () => {
  defaultWidgetConfig('tasks').lists.push('l-1');
  expect(defaultWidgetConfig('tasks').lists).toEqual([]);
});

test('a widget looks like the application, by day and by night, or has the theme that was chosen for it', () => {
  const themeAuto = { on: true, day: 'draft', night: 'black', lightFrom: '7:30', darkFrom: 'late' };
  expect(widgetLook('app', { theme: 'black' })).toEqual({ theme: 'dark' });
  expect(widgetLook('app', { theme: 'graphite', themeAuto: { ...themeAuto, on: false } })).toEqual({
    theme: 'slate',
  });
  // 7:30 is minute 450 of the day. 'late' cannot be read as a time, and the night then starts at
  // minute 1140, which is 19:00.
  expect(widgetLook('app', { theme: 'paper', themeAuto })).toEqual({
    theme: 'light',
    night: 'dark',
    dayFrom: 450,
    nightFrom: 1140,
  });
  expect(widgetLook('match', { theme: 'paper', themeAuto })).toEqual({ theme: 'match' });
  expect(widgetLook('frost', { theme: 'paper', themeAuto })).toEqual({ theme: 'frost' });
});
