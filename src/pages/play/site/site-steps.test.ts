/*
 * Runs whole building sites without a canvas, by calling `stepSite` with made-up frame times and
 * then reading the state. `RunningSite` holds the contents, the screen and the clock of one site;
 * changes to them take effect with the next `run`. Drags go through the real pointer handler. Most
 * expectations are in cells rather than pixels, so they hold for different screen sizes.
 */
import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import type { PlayItem } from '#plan/play/play-items.ts';
import type { SiteContents } from '#plan/play/site-contents.ts';
import { heightOf, mixUp, widthOf } from './brick-physics.ts';
import { sitePointer } from './site-pointer.ts';
import { newSite, type PlayBrick, type SkylineState } from './site-state.ts';
import { stepSite } from './site-steps.ts';
import { beltWindow } from './yard.ts';

// The belt's labels depend on today's date, so the date is fixed to a Wednesday. Frame times are
// passed in separately.
beforeEach(() => setClock('2026-11-11T12:00:00Z'));

/**
 * The defaults give the smallest brick, one cell by one, and put every item in the same group.
 */
const makeItem = (id: string, fields: Partial<PlayItem> = {}): PlayItem => ({
  id,
  title: id,
  hue: 0,
  impact: 'low',
  pillar: 'Home',
  pillarId: 'home',
  board: 'Home',
  boardId: 'home',
  important: false,
  ...fields,
});

const today = { when: '2026-11-11' };

/** A site that is moved on frame by frame, at sixty frames a second. */
class RunningSite {
  readonly state: SkylineState = newSite('week:2026-11-09');
  readonly opened: string[] = [];
  screen = { width: 700, height: 400, foot: 46 };
  isQuiet = false;
  #contents: SiteContents;
  #time = 1000;

  constructor(finished: readonly PlayItem[], planned: readonly PlayItem[] = []) {
    this.#contents = { siteKey: 'w', by: 'board', period: 'week', finished: [], planned: [], past: [] };
    // The first frame already runs here, so `finished` counts as done before the site was watched,
    // and `ground` is set for the tests that follow.
    this.show(finished, planned);
    this.run(1);
  }

  /**
   * Replaces both lists as a whole: an item left out of them is gone from the contents. Nothing
   * moves until `run`.
   */
  show(finished: readonly PlayItem[], planned: readonly PlayItem[] = []): void {
    this.#contents = { ...this.#contents, finished: [...finished], planned: [...planned] };
  }

  /**
   * Sixty frames make one second, so `run(1500)` plays 25 seconds.
   */
  run(frames: number): this {
    for (let frame = 0; frame < frames; frame++) {
      this.#time += 1000 / 60;
      stepSite(
        this.state,
        { contents: this.#contents, screen: this.screen, isQuiet: this.isQuiet },
        this.#time,
      );
    }
    return this;
  }

  /**
   * Fails with the id in the message, which says more than a later error about an undefined value.
   */
  brick(id: string): PlayBrick {
    const found = this.state.bricks.find((brick) => brick.id === id);
    if (!found) throw new Error(`There is no brick “${id}” on the site.`);
    return found;
  }

  /** The position of a brick, in cells from the left edge of the site and above the ground. */
  cellOf(id: string): [column: number, height: number] {
    const { x, y, h } = this.brick(id);
    const { left = 0, ground = 0 } = this.state.ground ?? {};
    // Rounds to tenths of a cell: 86 px from the left edge is 4.3. A brick one cell high whose top
    // is 40 px above the ground is at height 2 - 1 = 1.
    return [Math.round((x - left) / 2) / 10, Math.round((ground - y) / 2) / 10 - h];
  }

  /** Drags a brick so that its lower left corner gets to a position in such cells. */
  drag(id: string, column: number, height: number): this {
    const point = sitePointer(this.state, { openTask: (task) => this.opened.push(task), onDrag() {} });
    const { ground } = this.state;
    const brick = this.brick(id);
    if (!ground) throw new Error('Nothing was drawn yet.');
    // The grip is 3 px inside the corner, and the target has the same 3 px added, so they cancel
    // out and the corner lands exactly on the cell.
    point('down', brick.x + 3, brick.y + 3);
    const [x, y] = [ground.left + column * 20 + 3, ground.ground - (height + brick.h) * 20 + 3];
    point('move', x, y);
    point('up', x, y);
    return this;
  }

  get ids(): string[] {
    return this.state.bricks.map(({ id }) => id);
  }
}

/**
 * Lists each overlapping pair once, as each brick is compared only with later ones. Bricks that
 * merely touch share 0 px, and up to 1 px is tolerated for rounding.
 */
function overlapping(bricks: readonly PlayBrick[]): string[] {
  return bricks.flatMap((a, at) =>
    bricks
      .slice(at + 1)
      .filter(
        (b) =>
          Math.min(a.x + widthOf(a), b.x + widthOf(b)) - Math.max(a.x, b.x) > 1 &&
          Math.min(a.y + heightOf(a), b.y + heightOf(b)) - Math.max(a.y, b.y) > 1,
      )
      .map((b) => `${a.id} ${b.id}`),
  );
}

/** Items of different sizes, spread over several lists. */
const many = (count: number, lists: number): PlayItem[] =>
  Array.from({ length: count }, (_, at) =>
    makeItem(`t${at}`, {
      board: `List ${(at * 7) % lists}`,
      important: at % 5 === 0,
      impact: at % 3 === 0 ? 'medium' : 'low',
    }),
  );

test('Items finished before are there at once, and items finished while somebody watches are brought by crane, in order', () => {
  const before = [makeItem('a'), makeItem('b')];
  const planned = [makeItem('c', today), makeItem('d', today)];
  const site = new RunningSite(before, planned);
  expect([site.ids, site.state.job]).toEqual([['a', 'b'], undefined]);
  site.run(60);

  // `run` was never on the belt, so it checks that a brick without a place there still takes its
  // turn between the other two.
  site.show([...before, makeItem('c'), makeItem('run'), makeItem('d')]);
  site.run(1);
  // The brick tips over the end of the belt.
  expect(site.state.job).toMatchObject({ brick: { id: 'c' }, phase: 'tip' });
  // The other brick keeps its place on the belt until its turn.
  expect([...site.state.yardAt.keys()]).toEqual(['d']);
  // The crane does one job at a time, so three bricks need many frames.
  site.run(1500);
  expect([site.ids, site.state.job]).toEqual([['a', 'b', 'c', 'run', 'd'], undefined]);
  expect(overlapping(site.state.bricks)).toEqual([]);
});

test('A task that is reopened leaves the site, even from the hook', () => {
  const site = new RunningSite([makeItem('a')]);
  site.show([makeItem('a'), makeItem('b')]);
  // Half a second is too short for the crane to finish, so the brick is still part of its job when
  // the task is reopened.
  site.run(30);
  expect(site.state.job?.brick.id).toBe('b');
  site.show([], [makeItem('b', today)]);
  site.run(30);
  expect([site.ids, site.state.job, [...site.state.yardAt.keys()]]).toEqual([[], undefined, ['b']]);
});

test('With reduced motion, bricks appear without waiting for the crane', () => {
  const site = new RunningSite([makeItem('a')]);
  site.isQuiet = true;
  site.show([makeItem('a'), makeItem('b')]);
  // One frame has to be enough, and height 0 shows that the brick is already on the ground.
  site.run(1);
  expect([site.ids, site.cellOf('b')[1]]).toEqual([['a', 'b'], 0]);
});

/**
 * Each of these takes two cells of the belt. The days are counted from the fixed date, so 3 is
 * still in this week and 6 is in the next.
 */
const wide = (days: number): PlayItem =>
  makeItem(`in ${days}`, { impact: 'medium', when: `2026-11-${11 + days}` });

test.each([
  [[wide(0), wide(3), wide(6)], 'Next few days', 2],
  [[wide(0), wide(3)], 'This week', 2],
  [[wide(0), wide(0), wide(0), wide(1)], 'Today', 3],
])('The belt shows as many days ahead as it has room for', (items, label, count) => {
  // Whole days are left out, not single items: three items of today stay although they need 6 of
  // the 5 cells, and only tomorrow's is dropped.
  const window = beltWindow(items, 5, 'week');
  expect([window.label, window.items.length]).toEqual([label, count]);
  expect(beltWindow(items, 5, 'day').label).toBe('Today');
});

test('A belt without room for all of today says how many are left out', () => {
  const six = Array.from({ length: 6 }, (_, at) => makeItem(`t${at}`, today));
  const site = new RunningSite([makeItem('a')], six);
  // Below 520 px the belt has 5 cells. Six bricks of one cell don't fit, and four of them remain
  // beside the label for the other two.
  site.screen = { ...site.screen, width: 500 };
  site.run(90);
  expect([site.state.yardAt.size, site.state.belt?.value.label]).toEqual([4, 'Today · +2']);
});

test('A brick lines up with one that it half covers, lies on top, and sticks to the side of a tower', () => {
  const flat = (id: string) => makeItem(id, { impact: 'medium' });
  const site = new RunningSite([flat('a'), flat('b'), makeItem('c'), makeItem('d')]);
  // Both bricks are two cells wide, so `b` at column 5 covers only half of `a`. It moves to column
  // 4 and rests one cell up.
  site.drag('a', 4, 0).drag('b', 5, 0).run(60);
  expect([site.cellOf('a'), site.cellOf('b')]).toEqual([
    [4, 0],
    [4, 1],
  ]);
  // `b` ends at column 6, where `c` has nothing below it and can only hold on to the side.
  site.drag('c', 6, 1).run(60);
  expect([site.cellOf('c'), site.brick('c').latched]).toEqual([[6, 1], true]);
  // Without its neighbour, `c` lets go and falls to the ground.
  site.drag('b', 10, 0).run(60);
  expect([site.cellOf('c'), site.brick('c').latched]).toEqual([[6, 0], false]);
});

test('Bricks that were mixed up land on each other, and go back to their buildings when they are organized', () => {
  const site = new RunningSite(many(60, 4));
  // The places after the first frame serve as the reference, since a new site starts out
  // organized.
  const orderly = site.ids.map((id) => site.cellOf(id));
  if (site.state.ground) mixUp(site.state, site.state.ground);
  // Fifteen seconds let the bricks come to rest, which the check for `fall` and `vy` confirms.
  site.run(900);
  expect(overlapping(site.state.bricks)).toEqual([]);
  expect(site.state.bricks.filter(({ fall, vy }) => fall || vy !== 0)).toEqual([]);
  site.state.organized = true;
  site.run(200);
  expect(site.ids.map((id) => site.cellOf(id))).toEqual(orderly);
});

test.each([
  [700, [0, 6, 12, 18]],
  [1200, [7, 15, 23, 31]],
])('On a site %i px wide, the buildings begin at the columns %j', (width, starts) => {
  // The bricks are first placed at 700 px, so the second case also checks that the buildings move
  // when the screen gets wider.
  const site = new RunningSite(many(60, 4));
  site.screen = { ...site.screen, width };
  site.run(300);
  const columns = new Map<string, number>();
  for (const { id, item } of site.state.bricks) {
    const [column] = site.cellOf(id);
    // A building begins at the smallest column among the bricks of its board.
    columns.set(item.board, Math.min(column, columns.get(item.board) ?? column));
  }
  expect([...columns].sort().map(([, column]) => column)).toEqual(starts);
  expect(overlapping(site.state.bricks)).toEqual([]);
});

test('A pile keeps its shape when the scene is resized', () => {
  const site = new RunningSite([makeItem('a'), makeItem('b'), makeItem('c')]);
  site.drag('a', 2, 0).drag('b', 2, 1).drag('c', 2, 2).run(30);
  const pile = () => ['a', 'b', 'c'].map((id) => site.cellOf(id));
  const before = pile();
  for (const [width, height] of [
    [700, 300],
    [500, 420],
  ] as const) {
    // At 500 px the belt is shorter and the area for bricks begins at 192 px instead of 252. The
    // pile has to move along to keep its cells.
    site.screen = { width, height, foot: 46 };
    expect(site.run(120) && pile()).toEqual(before);
  }
});

test('A press on the belt opens the task, unless the pointer left it', () => {
  const site = new RunningSite([makeItem('a')], [makeItem('b', today)]).run(120);
  const at = site.state.yardAt.get('b') ?? { x: 0, y: 0 };
  const opened: string[] = [];
  const point = sitePointer(site.state, { openTask: (id) => opened.push(id), onDrag() {} });
  expect(point('down', at.x + 5, at.y + 5)).toBe(true);
  // The release is away from the belt, which cancels the press.
  point('up', 300, 100);
  expect(opened).toEqual([]);
  point('down', at.x + 5, at.y + 5);
  // A pointer that moved by one pixel is still on the task, so this counts as a press.
  point('up', at.x + 6, at.y + 5);
  expect(opened).toEqual(['b']);
  expect(point('down', 300, 100)).toBe(false);
});
