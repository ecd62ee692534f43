import { inject, test } from 'vitest';
import { standInKey } from '../../backend/local/stand-in-key.ts';
import { newAddress, sitDown } from '../kit/engines/sit-down.ts';
import { password, Visitor } from '../kit/visitor.ts';

test('a newcomer signs up and writes, and nothing is lost when they close the tab in the middle of a word', async () => {
  const email = newAddress('newcomer');
  const me = await sitDown('/');
  await me.press('Create account');
  await me.press('Email');
  await me.type(email);
  await me.keys('Tab');
  await me.type(password);
  await me.keys('Return');
  await me.see(`Code sent to ${email}`);
  await me.type(
    await new Visitor({ url: new URL(inject('address')).origin, key: standInKey() }, email).readCode(),
  );
  await me.keys('Return');
  await me.press('I’m 13 or older and agree to the Terms of Service and Privacy Policy.');
  await me.press('Continue');
  await me.press('Welcome to the Orvane beta › Get started');
  await me.press('[data-nav-view="tasks"]');
  await me.press('Add a task');
  await me.type('Water the plants');
  await me.keys('Return');
  await me.find('Water the plants › Mark done');
  await me.type('Call Ann about the gar');
  await me.rest();
  await me.openAnew('/#tasks');
  await me.find('Water the plants › Mark done');
  await me.find('Call Ann about the gar › Mark done');
});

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

test('several tasks are selected with Ctrl and done at once, and open again after one Undo', async () => {
  const me = await sitDown('/?demo#tasks');
  const titles = ['Walk after dinner', 'Find a swimming class'];
  for (const title of titles) {
    const place = await me.find(`${title} › .title`);
    await me.desk.hand('keydown', 'ctrl');
    await me.press(place);
    await me.desk.hand('keyup', 'ctrl');
  }
  await me.see('2 selected');
  await me.press('.bulk-bar › Done');
  for (const title of titles) await me.find(`${title} › Mark not done`);
  await me.keys('ctrl+z');
  for (const title of titles) await me.find(`${title} › Mark done`);
});
