/*
 * Puts a shell's rail and sidebar into the document for one test, with an empty element for each
 * page, and reads the row labels back from what is drawn.
 */
import { onTestFinished } from 'vitest';
import { setChildren } from '#foundation/ui/element.ts';
import { effect } from '#foundation/ui/parts.ts';
import { renderFrame } from '#shell/frame.ts';
import { registerPages } from '#shell/page-builders.ts';
import { ShellCore } from '#shell/shell-core.ts';
import { extraPages, pageTable } from '#shell/tables/pages.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { makeStore } from './stores.ts';

/** Draws the frame around a page of a small plan. */
export function openFrame(
  records: Parameters<typeof makeStore>[0] = {},
  page = 'today',
): { shell: ShellCore; store: PlanStore } {
  const ids = [...pageTable.map(({ id }) => id), ...extraPages];
  registerPages(Object.fromEntries(ids.map((id) => [id, () => document.createElement('div')])));
  const store = makeStore(records);
  const root = document.createElement('div');
  const shell = new ShellCore(store, root);
  setChildren(root, shell.railEl, shell.sidebar);
  document.body.append(root);
  // Registered before the first page opens, so the root leaves the shared document even if opening
  // or drawing throws.
  onTestFinished(() => {
    shell.go('start');
    root.remove();
  });
  shell.go(page);
  effect(root, () => renderFrame(shell));
  return { shell, store };
}

/** The names of the rows within an element, from top to bottom. */
export function rowNames(root: ParentNode): (string | null)[] {
  // The order is that of the document, rows hidden by styles count too, and without a match the
  // list is empty.
  return [...root.querySelectorAll('.nav-label')].map(({ textContent }) => textContent);
}
