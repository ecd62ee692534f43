import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { AppShell } from '#shell/app-shell.ts';
import { registerPages } from '#shell/page-builders.ts';
import { PlanStore } from '#store/plan-store.ts';
import type { HotPath } from './hot-paths.ts';

const shells: AppShell[] = [];

/** Changes the plans: what was worked out for the last drawing does not hold for the next. */
function tickTasks(): void {
  for (const { store } of shells) store.toggleTaskDone(store.data.tasks.at(-1)?.id ?? '');
}

/** Gives what draws the whole screen anew. */
function drawing(plan: PlanDocument): () => void {
  // In place of a page's own screen, a hundred things of the plan, whatever the plan holds.
  registerPages({
    pillars: ({ store }) => {
      const rows = store.data.tasks
        .slice(-100)
        .map(({ title }) => buildElement('li', null, makeButton('', null, 'Mark done'), title));
      return makeDiv('view', buildElement('ul', null, rows));
    },
  });
  const root = makeDiv('');
  document.body.append(root);
  const store = new PlanStore(plan, { save: async () => {} });
  const shell = new AppShell(store, root, undefined, undefined, { demo: true });
  history.replaceState(null, '', '#pillars');
  shell.start();
  shells.push(shell);
  return () => shell.render();
}

let drawFew: (() => void) | undefined;

/** The same lists with 300 tasks. */
function drawAmongFew(text: string): void {
  if (!drawFew) {
    const plan: PlanDocument = JSON.parse(text);
    drawFew = drawing({
      ...plan,
      tasks: plan.tasks.slice(-300),
      notes: [],
      events: [],
      habitEntries: [],
    });
  }
  drawFew();
}

const name = 'Drawing the whole screen after a change';

export const redraws: readonly HotPath[] = [
  { name, atMost: 0.6, prepare: drawing, before: tickTasks },
  {
    name: `${name}, against 300 tasks`,
    atMost: 1.5,
    against: drawAmongFew,
    prepare: drawing,
    before: tickTasks,
  },
];
