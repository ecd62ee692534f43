import { test } from 'vitest';
import { accountWith, sitDown } from '../kit/engines/sit-down.ts';
import { makeTask } from '../kit/plans.ts';

// The hours of the present week scroll to the present one, those of another week don't.
const week = '/#calendar?q=2030-01-06';

test('a task that was dropped on the hours is there at once, moves on with the next press, and stays when it is done', async () => {
  const me = await sitDown(week, { stored: await accountWith({ tasks: [makeTask('Water the plants')] }) });
  const [wednesday] = await me.find('Wednesday Jan 2nd');
  await me.drag('Water the plants', [wednesday, 420]);
  const tick = '.tg-box › Mark done: Water the plants';
  const [x, y] = await me.find(tick);
  await me.drag([x + 25, y], [x + 25, y + 100]);
  await me.until(
    'The task at a later hour',
    (before) => {
      const now = document.querySelector('.tg-box [aria-label="Mark done: Water the plants"]');
      return Number(now?.getBoundingClientRect().top) > before + 60;
    },
    y,
  );

  await me.press(tick);
  await me.find('.tg-box › Mark not done: Water the plants');
  await me.press('Calendar choices');
  await me.find('Hide calendar choices');
  await me.until('The drawn task', () => {
    const boxes = [...document.querySelectorAll('.tg-open')];
    const box = boxes.find(({ textContent }) => textContent.startsWith('Water the plants'));
    return box?.checkVisibility({ contentVisibilityAuto: true }) === true;
  });
});

test('a dedicated zone is opened by its name', async () => {
  const zone = { id: 'z', name: 'Deep work', hue: 210, date: '2030-01-01', start: '14:00', end: '16:00' };
  const me = await sitDown(week, { stored: await accountWith({ timeBlocks: [zone] }) });
  await me.press('.zone-band-name');
  await me.find('Skip this day');
});

test('the tasks beside the hours stay scrolled to their end when one of them is done, and open again', async () => {
  const tasks = Array.from({ length: 30 }, (_, at) => makeTask(`Task ${at}`));
  const me = await sitDown(week, { stored: await accountWith({ tasks }) });
  await me.see('Everything synced');
  await me.until('The end of the tasks', () => {
    const list = document.querySelector('.cal-tasks-in');
    const before = list?.scrollTop ?? 0;
    list?.scrollTo(0, list.scrollHeight);
    return before > 0 && list?.scrollTop === before;
  });
  const [x, y] = await me.run(() => {
    const ticks = [...document.querySelectorAll('.cal-tasks-in [aria-label="Mark done"]')];
    const boxes = ticks.map((tick) => tick.getBoundingClientRect());
    const { x = 0, y = 0, width = 0, height = 0 } = boxes.find(({ y }) => y > 300) ?? {};
    return [x + width / 2, y + height / 2] as const;
  });
  await me.press([Math.round(x), Math.round(y)]);
  const isAtEnd = (areAllOpen: boolean) => {
    const list = document.querySelector('.cal-tasks-in');
    if (!list || areAllOpen !== !list.querySelector('[aria-label="Mark not done"]')) return false;
    return list.scrollTop > 0 && list.scrollTop + list.clientHeight > list.scrollHeight - 2;
  };
  await me.until('The end of the tasks, one of them done', isAtEnd, false);
  await me.keys('ctrl+z');
  await me.until('The end of the tasks, all open', isAtEnd, true);
});
