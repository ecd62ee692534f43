/*
 * Drives the two ways of linking records in a real browser page. `linkChips` writes each pick to
 * the store at once, while `listLinksEditor` only hands changed copies to its caller until
 * `saveListLinks` stores them. Both tests start from the same linked store, and compare the chips
 * on the page with what `listLinksOf` reads.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setChildren } from '#foundation/ui/element.ts';
import { removeWindows } from '#foundation/ui/windows.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeGoal, makeList, makePillar } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { type ListLinks, listLinksOf } from '#plan/links/record-links.ts';
import { linkChips } from '#tasks/pickers/object-link-chips.ts';
import { listLinksEditor, saveListLinks } from './list-links.ts';
import '#foundation/theme.css';

// `button` and `options` search the whole document, so a picker or row left behind would be found
// by the next test.
afterEach(() => {
  removeWindows();
  setChildren(document.body);
});

const notebook = (name: string) => ({
  id: `np-${name.toLowerCase()}`,
  name,
  sections: [],
  order: 0,
  createdAt: '2024-01-01',
});
/**
 * The goals differ in what is offered: the chips offer Run and the achieved Swim, the editor
 * offers only Run, and the released Fly appears in neither. The Unassigned pillar is never
 * offered, as it belongs to the system.
 */
const makeLinkedStore = () =>
  makeStore({
    pillars: [makePillar('Health'), makePillar('Unassigned', { system: 'unassigned' })],
    goals: [
      makeGoal('Run', { pillarId: 'p-health' }),
      makeGoal('Fly', { status: 'released' }),
      makeGoal('Swim', { status: 'achieved' }),
    ],
    lists: [makeList('Inbox', { isInbox: true, isDefault: true }), makeList('Home'), makeList('Garden')],
    notepads: [notebook('Recipes')],
  });

const chips = (element: HTMLElement) =>
  [...element.querySelectorAll('.pillar-chip')].map((chip) => chip.textContent);
/**
 * The aria label wins over the text, so that the × of a chip can be found as "Unlink Home".
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((each) => (each.ariaLabel ?? each.textContent) === name);
const options = () =>
  [...document.querySelectorAll('.link-option:enabled .link-option-name')].map((name) => name.textContent);

test('several items can be linked one after the other, and each shows the link from its side', async () => {
  const store = makeLinkedStore();
  const home = { kind: 'list', id: 'l-home' } as const;
  const main = document.createElement('main');
  document.body.append(main);
  showInParts(main, () => linkChips(store, home, 'Link to this list'));
  await userEvent.click(button('Link to this list') ?? document.body);
  expect(options()).toEqual(['Health', 'Run', 'Swim', 'Recipes']);
  // The search starts empty again after each Enter. Otherwise the second word would be sought as
  // "rure" and match nothing.
  await userEvent.keyboard('ru{Enter}re{Enter}');
  expect(options()).toEqual(['Health', 'Swim']);
  await userEvent.keyboard('x');
  expect(document.querySelector('.link-options')?.textContent).toBe('No match');
  await userEvent.keyboard('{Backspace}');
  await userEvent.keyboard('{Escape}');
  expect(chips(main)).toEqual(['RunGoal×', 'RecipesNotebook×']);
  expect(chips(linkChips(store, { kind: 'notebook', id: 'np-recipes' }))).toEqual(['HomeList×']);
  // The pillar of a goal is not a link that can be removed here. It is chosen elsewhere.
  const goal = linkChips(store, { kind: 'goal', id: 'g-run' });
  expect(chips(goal)).toEqual(['HealthPillar', 'HomeList×']);
  main.replaceChildren(goal);
  await userEvent.click(button('Unlink Home') ?? document.body);
  expect(listLinksOf(store.data, 'l-home')).toMatchObject({ goals: [], notebooks: ['np-recipes'] });
});

test('the links of a list are edited in a copy, and saved as one step', async () => {
  const store = makeLinkedStore();
  // `links` plays the state of a caller, and `before` keeps the first copy to prove that later
  // edits leave it unchanged.
  let links: ListLinks = listLinksOf(store.data, 'l-home');
  const before = links;
  const row = document.createElement('div');
  document.body.append(row);
  const draw = () =>
    row.replaceChildren(
      listLinksEditor(store, links, (changed) => {
        links = changed;
        draw();
      }),
    );
  draw();
  await userEvent.click(button('Link') ?? document.body);
  expect(options()).toEqual(['Health', 'Run', 'Recipes']);
  await userEvent.keyboard('health{Enter}run{Enter}');
  button('Close')?.click();
  expect(links).toMatchObject({ pillars: ['p-health'], goals: ['g-run'] });
  // No goal has the id `g-gone`, so its chip falls back to the label "A goal" and can still be
  // removed. The editor must be drawn again here, because it works from the copy that it was
  // given.
  links = { ...links, goals: ['g-run', 'g-gone'] };
  draw();
  expect(chips(document.body)).toEqual(['HealthPillar×', 'RunGoal×', 'A goalGoal×']);
  button('Unlink A goal')?.click();
  expect([links.goals, before.goals, store.canUndo]).toEqual([['g-run'], [], false]);

  saveListLinks(store, 'l-home', links);
  expect(listLinksOf(store.data, 'l-home')).toEqual(links);
  expect(store.undo()).toBe('Changed what the list is linked to');
  expect(listLinksOf(store.data, 'l-home')).toEqual(before);
  // These links equal the stored ones, so saving returns early and adds no step to undo.
  saveListLinks(store, 'l-home', before);
  expect(store.canUndo).toBe(false);
});
