import { widestList } from './large-plan.ts';
import type { Line, Measured } from './line.ts';
import type { LargePlanVisitor } from './visitor.ts';

const routes = [
  'today',
  'week',
  'tasks',
  'notes',
  'calendar',
  `list?q=${widestList}`,
  'habits',
  'list?q=l-7',
];

/** About how often somebody goes to another page in an hour. */
const moves = 300;

async function goThrough({ page }: LargePlanVisitor, count: number): Promise<void> {
  await page.evaluate(
    async ({ routes, count }) => {
      for (let move = 0; move < count; move += 1) {
        location.hash = routes[move % routes.length] ?? '';
        // Enough time for everything that a page draws with a delay.
        for (let frame = 0; frame < 4; frame += 1) await new Promise(requestAnimationFrame);
      }
      location.hash = 'today';
    },
    { routes, count },
  );
}

/**
 * How much more memory the page uses after an hour of going from page to page than after it has shown each page twice.
 */
async function heldAfterAnHour(visitor: LargePlanVisitor): Promise<Measured> {
  await visitor.open('today');
  await goThrough(visitor, 2 * routes.length);
  const before = await visitor.held();
  await goThrough(visitor, moves);
  const after = await visitor.held();
  return { value: Math.max(after.bytes / before.bytes, after.nodes / before.nodes) };
}

export const memory: readonly Line[] = [
  { name: 'What the page holds after an hour of going about', atMost: 1.08, measure: heldAfterAnHour },
];
