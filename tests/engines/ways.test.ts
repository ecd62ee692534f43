import { test } from 'vitest';
import { sitDown } from '../kit/engines/sit-down.ts';

test('a task is written, done, and open again after Undo', async () => {
  const me = await sitDown('/?demo#tasks');
  await me.find('Add a task');
  await me.keys('t');
  await me.find('New task › Title');
  await me.type('Water the plants');
  await me.keys('Return');
  await me.press('Water the plants › Mark done');
  await me.find('Water the plants › Mark not done');
  await me.keys('ctrl+z');
  await me.find('Water the plants › Mark done');
});

test('Ctrl with the space bar selects tasks', async () => {
  const me = await sitDown('/?demo#tasks');
  await me.find('Add a task');
  for (const at of [1, 2]) {
    await me.run((at) => document.querySelectorAll<HTMLElement>('main .task .title')[at]?.focus(), at);
    await me.keys('ctrl+space');
  }
  await me.see('2 selected');
});
