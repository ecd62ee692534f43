import { closeFindPalette, openFindPalette } from '#shell/find/find-palette.ts';
import { PlanStore } from '#store/plan-store.ts';
import { openNew } from '#tasks/capture/create-sheet.ts';
import type { HotPath } from './hot-paths.ts';

/** The last letter makes a day of the word, which the fields show: no letter costs more. */
const lines = [
  'Call the plumber at 3pm #garden !high tomorro',
  'Call the plumber at 3pm #garden !high tomorrow',
];

/** A letter after which there is most to look through, and one that asks for lists and counts their tasks. */
const queries = ['c', 'ca', 'in:h'];

export const typing: readonly HotPath[] = [
  {
    name: 'Typing a letter into the palette',
    atMost: 0.6,
    prepare(plan) {
      const store = new PlanStore(plan, { save: async () => {} });
      const none = () => {};
      closeFindPalette();
      openFindPalette({ store, allowed: () => true, go: none, goRaw: none, rerender: none, toast: none });
      const field = document.querySelector<HTMLInputElement>('.capture-input');
      let typed = 0;
      return () => {
        if (!field) return;
        field.value = queries[typed++ % queries.length] ?? '';
        field.dispatchEvent(new InputEvent('input', { bubbles: true }));
      };
    },
  },
  {
    name: 'Typing a letter into the Create sheet',
    atMost: 0.6,
    prepare(plan) {
      const store = new PlanStore(plan, { save: async () => {} });
      openNew(store, { kind: 'task', rerender: () => {}, toast: () => {} });
      const title = document.querySelector<HTMLTextAreaElement>('.newitem-title');
      let typed = 0;
      return () => {
        if (!title) return;
        title.value = lines[typed++ % lines.length] ?? '';
        title.dispatchEvent(new InputEvent('input', { bubbles: true }));
      };
    },
  },
];
