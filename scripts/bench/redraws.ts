import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { AppShell } from '#shell/app-shell.ts';
import { registerPages } from '#shell/page-builders.ts';
import type { PlanDocument } from '#store/model/plan-document.ts';
import { PlanStore } from '#store/plan-store.ts';
import type { HotPath } from './hot-paths.ts';

/** Gives what draws the whole screen anew after a task was ticked. */
function tickAndDraw(plan: PlanDocument): () => void {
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
  const task = plan.tasks.at(-1);
  return () => {
    store.toggleTaskDone(task?.id ?? '');
    shell.render();
  };
}

let drawFew: (() => void) | undefined;

/** The same lists with 300 tasks. */
function tickAmongFew(text: string): void {
  if (!drawFew) {
    const plan: PlanDocument = JSON.parse(text);
    drawFew = tickAndDraw({
      ...plan,
      tasks: plan.tasks.slice(-300),
      notes: [],
      events: [],
      habitEntries: [],
    });
  }
  drawFew();
}

const name = 'Ticking a task and drawing the whole screen';

export const redraws: readonly HotPath[] = [
  { name, atMost: 0.6, prepare: tickAndDraw },
  { name: `${name}, against 300 tasks`, atMost: 1.5, against: tickAmongFew, prepare: tickAndDraw },
];
