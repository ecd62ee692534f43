/*
 * Checks what the features of a board show, by drawing each one into an otherwise empty page and
 * reading its text. The plans are built around one list and one goal, with the clock fixed so that
 * day counts come out the same on every run. Some tests also press buttons or fill in fields and
 * then look at the store. Pieces that other modules normally supply are registered by the test
 * that needs them.
 */
import { beforeEach, expect, test } from 'vitest';
import { boardPieces, registerBoardPieces } from '#boards/board-pieces.ts';
import type { BoardRef } from '#foundation/basic-types.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeGoal, makeList, makeNote, makeProject, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, field, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderBoardFeatureBlock } from './board-features.ts';

const home = makeList('Home');
/**
 * The outcome equals the title apart from its spaces, so the goal feature is expected to leave it
 * out and show the reason alone.
 */
const learn = makeGoal('Learn Dutch', { outcome: ' Learn Dutch ', why: 'To talk with Oma.' });
const list: BoardRef = { kind: 'list', id: home.id };
const goal: BoardRef = { kind: 'goal', id: learn.id };

// Today is 2026-03-10 in every test; the expected numbers of days below depend on it.
beforeEach(() => setClock('2026-03-10T09:00:00Z'));

/** The text of a feature of a board. Undefined if it has nothing to show. */
function textOf(store: PlanStore, { kind, id }: BoardRef, feature: string): string | undefined {
  // The body is emptied on each call, so later lookups of fields and buttons find only the feature
  // drawn last. A feature that is drawn without any text also reads as undefined.
  const main = document.createElement('main');
  document.body.replaceChildren(main);
  showInParts(main, () => makeDiv('', renderBoardFeatureBlock(store, kind, id, feature)));
  return main.textContent || undefined;
}

test('progress leaves out released tasks', () => {
  const on = (status: 'open' | 'done' | 'released', index: number) =>
    makeTask(`${status} ${index}`, { listId: home.id, status });
  const tasks = [
    on('open', 1),
    on('open', 2),
    on('open', 3),
    on('done', 1),
    on('released', 1),
    on('released', 2),
  ];
  // Of the six tasks the two released ones drop out, which leaves 1 done of 4, or 25%.
  expect(textOf(makeStore({ lists: [home], tasks }), list, 'progress')).toBe('1 of 4 done · 25%');
  expect(textOf(makeStore({ lists: [home] }), list, 'progress')).toBe('Nothing on it yet');
});

// One task hangs on the goal itself and two are in a list that serves it. The task in Home must
// not count, so 2 of 3 are done and 66.7 is rounded to 67.
test('the progress of a goal counts the tasks of the lists that serve it', () => {
  const lists = [makeList('Course', { servesGoalId: learn.id }), home];
  const tasks = [
    makeTask('Find a course', { goalId: learn.id, status: 'done' }),
    makeTask('Lesson 1', { listId: 'l-course', status: 'done' }),
    makeTask('Lesson 2', { listId: 'l-course' }),
    makeTask('Paint', { listId: home.id }),
  ];
  expect(textOf(makeStore({ goals: [learn], lists, tasks }), goal, 'progress')).toBe('2 of 3 done · 67%');
});

test.each([
  ['2026-03-08', '2 days over'],
  ['2026-03-09', '1 day over'],
  ['2026-03-10', 'today'],
  ['2026-03-11', '1 day left'],
])('a deadline on %s reads “%s”', (targetDate, says) => {
  // The year must come first and the phrase must end the text; what stands between them is left
  // open.
  expect(textOf(makeStore({ goals: [{ ...learn, targetDate }] }), goal, 'deadline')).toMatch(
    new RegExp(`2026.*${says}$`),
  );
});

test('a goal without a deadline can be given one, and features without content are not shown', () => {
  const store = makeStore({
    lists: [home],
    goals: [learn],
    projects: [makeProject('Old', { goalId: learn.id, status: 'done' })],
  });
  textOf(store, goal, 'deadline');
  const date = field('Deadline');
  date.value = '2026-04-01';
  // Setting a value from a script fires no event, so the change has to be sent by hand.
  date.dispatchEvent(new Event('change'));
  expect(store.data.goals[0]?.targetDate).toBe('2026-04-01');
  // The feature is not drawn again by the test, so this also shows that the page follows the
  // store. From 10 March to 1 April is 22 days.
  expect(document.body.textContent).toContain('22 days left');

  expect(textOf(store, goal, 'goal')).toBe('WhyTo talk with Oma.');
  // The only project is done, the goal has no context, and no feature is called "gone".
  expect(['projects', 'coach', 'gone'].map((feature) => textOf(store, goal, feature))).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  // A list has no deadline, outcome or measure, so these features stay away.
  expect(['deadline', 'goal', 'measure'].map((feature) => textOf(store, list, feature))).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

test('actions put a board in the sidebar; history shows the last 80 entries, and notes only those without a column', () => {
  // The first note has index 0, which spreads to nothing and leaves it without a column. The
  // second one gets a lane.
  const store = makeStore({
    lists: [home],
    goals: [learn],
    notes: ['Loose', 'In a column'].map((title, index) =>
      makeNote(title, { attachedToType: 'goal', attachedToId: learn.id, ...(index && { laneId: 'ln' }) }),
    ),
  });
  textOf(store, goal, 'actions');
  press('+ Add to the sidebar');
  expect(store.data.shortcuts).toMatchObject([{ targetType: 'goal', targetId: learn.id }]);
  expect(button('Edit')).toBeDefined();
  // Edit belongs to goals and projects; a list gets no such button.
  textOf(store, list, 'actions');
  expect(buttonsNamed('Edit')).toEqual([]);

  registerBoardPieces({
    boardHistoryEntries: () =>
      Array.from({ length: 85 }, (_, index) => ({ at: '2026-03-09', kind: 'done', text: `Thing ${index}` })),
  });
  textOf(store, goal, 'history');
  const lines = [...document.querySelectorAll('.history-line')].map(({ textContent }) => textContent);
  // 80 entries and one closing line make 81, and 85 - 80 = 5 are left out. The day follows the
  // text without a space because it sits in an element of its own.
  expect([lines.length, lines[0], lines.at(-1)]).toEqual([
    81,
    'Thing 0yesterday',
    '5 older entries not shown.',
  ]);
  // The registered piece would return entries here too, so it is the kind of board that keeps the
  // history away.
  expect(textOf(store, list, 'history')).toBeUndefined();
  expect(textOf(store, goal, 'notes')).toContain('Loose');
  expect(textOf(store, goal, 'notes')).not.toContain('In a column');
  // The registry is shared by the tests of this module, so the made-up history is taken out again.
  delete boardPieces.boardHistoryEntries;
});

test('the Assistant’s notes on a goal and its check-ins show only while experimental features are on', () => {
  registerBoardPieces({
    checkInControl: () => Object.assign(document.createElement('p'), { textContent: 'Soon' }),
  });
  const parts = (experimental: boolean, board: BoardRef) => {
    const goals = [{ ...learn, context: ' Oma lives in Breda. ' }];
    const store = makeStore({ lists: [home], goals, settings: { experimental } });
    return ['coach', 'checkin'].map((feature) => textOf(store, board, feature));
  };
  // The context comes back without its outer spaces. Both features need a goal as well as the
  // setting, which the next two lines check one at a time.
  expect(parts(true, goal)).toEqual(['Oma lives in Breda.', 'Soon']);
  expect(parts(true, list)).toEqual([undefined, undefined]);
  expect(parts(false, goal)).toEqual([undefined, undefined]);
});
