import { expect, onTestFinished, test } from 'vitest';
import { makeDiv } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { openWindow } from '#foundation/ui/windows.ts';
import { makeBlock, makeLayout, makeRow, openPage } from '#kit/pages.ts';
import { makeGoal } from '#kit/plans.ts';
import { press, pressKey } from '#kit/screen.ts';
import { registerPlayScenes } from '#pages/play/play-scenes.ts';
import { renderMountainBlock } from './mountain/mountain.ts';
import { playStates } from './play-states.ts';
import { closePlayPopOut } from './pop-out.ts';

registerPlayScenes({ mountain: renderMountainBlock });

const dialogs = () => document.querySelectorAll('.play-pop');

function openTwoMountains() {
  onTestFinished(closePlayPopOut);
  const blocks = ['one', 'two'].map((id) => makeBlock('mountain', { id }));
  return openPage(makeLayout([makeRow([blocks])]), { goals: [makeGoal('Run')] });
}

test('only one scene can be enlarged at a time; it has a state of its own, and closing it returns the focus', () => {
  const { page } = openTwoMountains();
  for (const opener of page.querySelectorAll<HTMLElement>('.play-pop-btn')) {
    opener.focus();
    opener.click();
  }
  expect(dialogs()).toHaveLength(1);
  expect([...playStates.keys()]).toEqual(['one', 'two', 'two:pop']);
  expect(document.activeElement).toBe(dialogs()[0]);

  press('Close');
  expect(dialogs()).toHaveLength(0);
  expect(playStates.has('two:pop')).toBe(false);
  expect(document.activeElement).toBe(page.querySelector('.play-pop-btn'));
});

test('Escape first closes a window that was opened from the scene', () => {
  const { page } = openTwoMountains();
  press('Open large', page);
  openWindow({ box: makeDiv('') });
  pressKey('Escape');
  expect(dialogs()).toHaveLength(1);
  pressKey('Escape');
  expect(dialogs()).toHaveLength(0);
});

test('the enlarged scene follows changes of the plan behind it', () => {
  const { page, store } = openTwoMountains();
  press('Open large', page);
  store.updateGoal('g-run', { title: 'Swim' });
  drawNow();
  expect(dialogs()[0]?.textContent).toContain('Swim');
});
