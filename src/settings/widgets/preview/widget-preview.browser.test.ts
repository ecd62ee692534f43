import { expect, onTestFinished, test } from 'vitest';
import { setClockPrefs, todayKey } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { defaultWidgetConfig, type WidgetConfig } from '#plan/widgets/widget-config.ts';
import { buildWidgetContent } from '#plan/widgets/widget-content.ts';
import { renderWidgetPreview } from './widget-preview.ts';

function preview(config: WidgetConfig, w = 0, h = 0, plan = makePlan()): HTMLElement {
  return renderWidgetPreview(buildWidgetContent(plan, config, todayKey(), 1), { w, h });
}

test('a week has a grid of hours only if the widget is large enough', () => {
  setClock('2026-03-05T10:00:00Z');
  const tasks = [makeTask('Dentist', { scheduledFor: '2026-03-05', scheduledStart: '11:00' })];
  const week: WidgetConfig = { ...defaultWidgetConfig('weekgrid'), taskPlace: 'mix' };
  const sizes = [
    [200, 300],
    [340, 190],
    [340, 300],
  ] as const;
  const drawn = sizes.map(([width, height]) => {
    const element = preview(week, width, height, makePlan({ tasks }));
    const count = (parts: string) => element.querySelectorAll(parts).length;
    return [count('.wg-grid'), count('.wg-row'), element.textContent?.includes('Dentist')];
  });
  expect(drawn).toEqual([
    [0, 1, true],
    [0, 1, true],
    [1, 0, true],
  ]);
});

test('the hours are written in the chosen clock format', () => {
  setClock('2026-03-05T10:00:00Z');
  onTestFinished(() => setClockPrefs());
  const hours = (['12h', '24h'] as const).map((clock) => {
    setClockPrefs('UTC', clock);
    return (['schedule', 'weekgrid'] as const).map((kind) => {
      const names = preview(defaultWidgetConfig(kind), 340, 600).querySelectorAll('.wg-hour-name');
      return names[5]?.textContent;
    });
  });
  expect(hours).toEqual([
    ['1 PM', '1'],
    ['13:00', '13'],
  ]);
});

test('a bar shows the buttons that fit, and the task line replaces the button for a new task', () => {
  const bar = defaultWidgetConfig('actions');
  const names = (config: WidgetConfig, w: number) => {
    const element = preview(config, w);
    return [element.querySelectorAll('.wg-tile').length, element.textContent];
  };
  expect(names(bar, 150)).toEqual([2, 'TaskNote']);
  expect(names({ ...bar, layout: 'line' }, 372)).toEqual([3, 'Add a task']);
  expect(names(bar, 40)).toEqual([1, 'Task']);
});

test('a widget with the theme of the application changes its colours with it in the evening', () => {
  const themeAuto = { on: true, lightFrom: '07:00', darkFrom: '19:00', day: 'paper', night: 'mono' };
  const colors = (['2026-03-05T12:00', '2026-03-05T22:00'] as const).map((time) => {
    // This is the time of the device, as for the application's theme.
    setClock(new Date(time).toISOString());
    const element = preview(defaultWidgetConfig('note'), 0, 0, makePlan({ settings: { themeAuto } }));
    return [element.style.getPropertyValue('--wg-bg'), element.style.colorScheme];
  });
  expect(colors).toEqual([
    ['#fbf8f1', 'light'],
    ['#000000', 'dark'],
  ]);
});
