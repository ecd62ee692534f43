import { type ShareArea, sharedAppears, withSharedAppear } from '#plan/navigation/shared-areas.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Whether the columns of a shared list fit the screen, or keep their width and scroll. */
export type SharedWidth = 'fit' | 'scroll';

/** The keys of the columns that the person has folded, and of those that show their done tasks. */
interface ColumnChoices {
  folded: readonly string[];
  /** The columns that show their done tasks. */
  done: readonly string[];
}

/**
 * How the person wants to see an item that others share. These choices are stored in the person's own plan, for each
 * share.
 */
export interface SharedPageHooks {
  /** Whether the share is listed among the person's own lists or views. */
  on(shareId: string, place: ShareArea): boolean;
  set(shareId: string, place: ShareArea, on: boolean): void;
  /** Whether only the person's own tasks of the share, or all of them, are shown in Today and All tasks. */
  tasks(shareId: string): 'mine' | 'all';
  setTasks(shareId: string, whose: 'mine' | 'all'): void;
  width(shareId: string): SharedWidth;
  setWidth(shareId: string, width: SharedWidth): void;
  cols(shareId: string): ColumnChoices;
  setCols(shareId: string, changes: Partial<ColumnChoices>): void;
}

const textsIn = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((each) => typeof each === 'string') : [];

/** Reads and stores these choices in a plan. */
export function sharedPageHooks(store: PlanStore): SharedPageHooks {
  const lookKey = (shareId: string) => `shared:${shareId}`;
  const lookOf = (shareId: string) => store.data.settings.listLook?.[lookKey(shareId)] ?? {};
  const setLook = (shareId: string, look: Record<string, unknown>) =>
    store.setListLook(lookKey(shareId), look);
  return {
    on: (shareId, place) => sharedAppears(store.data.settings, shareId, place),
    set(shareId, place, on) {
      store.updateSettings({ sharedAppear: withSharedAppear(store.data.settings, shareId, place, on) });
    },
    tasks: (shareId) => store.data.settings.sharedTasks?.[shareId] ?? 'mine',
    setTasks(shareId, whose) {
      const { sharedTasks } = store.data.settings;
      store.updateSettings({ sharedTasks: { ...sharedTasks, [shareId]: whose } });
    },
    width: (shareId) => (lookOf(shareId).width === 'scroll' ? 'scroll' : 'fit'),
    setWidth: (shareId, width) => setLook(shareId, { width }),
    cols(shareId) {
      const { folded, done } = lookOf(shareId);
      return { folded: textsIn(folded), done: textsIn(done) };
    },
    setCols: setLook,
  };
}

/** Which columns of a share are folded, and which show their done tasks. */
export interface SharedColumnMemory {
  has(choice: keyof ColumnChoices, column: string): boolean;
  set(choice: keyof ColumnChoices, column: string, isChosen: boolean): void;
}

export function sharedColumnMemory(hooks: SharedPageHooks, shareId: string): SharedColumnMemory {
  return {
    has: (choice, column) => hooks.cols(shareId)[choice].includes(column),
    set(choice, column, isChosen) {
      const others = hooks.cols(shareId)[choice].filter((other) => other !== column);
      hooks.setCols(shareId, { [choice]: isChosen ? [...others, column] : others });
    },
  };
}
