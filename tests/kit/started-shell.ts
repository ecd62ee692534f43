import { vi } from 'vitest';
import type { AccountSync } from '#cloud/engines.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { AppShell } from '#shell/app-shell.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { makeStore } from './stores.ts';

// The shells of earlier tests are still there, and would reload the page because they aren't visible any more.
vi.mock(import('#shell/start/resume.ts'), () => ({ redrawOnReturn: () => {} }));
// Nobody is new here. The welcome would cover the page in the middle of a test.
vi.mock(import('#shell/gates/beta-welcome.ts'), () => ({ showBetaWelcome: () => {} }));

/** Starts the application on a page, as a demo unless said otherwise. */
export function startShell(
  route: string,
  store: PlanStore = makeStore(),
  { demo = true, sync }: { demo?: boolean; sync?: AccountSync } = {},
): AppShell {
  history.replaceState(null, '', `#${route}`);
  const root = buildElement('div', { id: 'app' });
  document.body.append(root);
  const shell = new AppShell(store, root, sync, undefined, { demo });
  shell.start();
  return shell;
}
