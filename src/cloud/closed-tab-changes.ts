import { takeInChanges } from '#plan/sync/take-in-changes.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { LeftOver, RecentList } from '#store/recent-changes.ts';
import { type PlanMark, saveOf } from '#store/stored-plan.ts';
import type { DevicePlan } from './device-plan.ts';

/** Changes from tabs that were closed before they could save them. */
export class ClosedTabChanges {
  readonly #plan: DevicePlan;
  readonly #store: PlanStore;
  readonly #recent: RecentList;
  /** The number of the last save of each tab whose changes are known to be in the plan. */
  readonly #saves: Map<string, number>;

  constructor(plan: DevicePlan, recent: RecentList, saves: Readonly<Record<string, number>>) {
    this.#plan = plan;
    this.#store = plan.store;
    this.#recent = recent;
    this.#saves = new Map(Object.entries(saves));
  }

  /** Records that the plan contains a save, so that its changes aren't applied again. */
  noteTaken(mark: PlanMark): void {
    const save = saveOf(mark);
    if (save) this.#saves.set(save.tab, save.number);
  }

  /** Records all saves that a stored plan contains. */
  noteAllTaken(saves: Readonly<Record<string, number>>): void {
    for (const [tab, number] of Object.entries(saves)) this.#saves.set(tab, number);
  }

  /**
   * Applies the changes that a closed tab has left, or those of all closed tabs. Returns the entries that can be
   * deleted when the plan is saved.
   */
  async takeIn(ofTab?: string): Promise<LeftOver[]> {
    const left = await this.#recent.leftOvers();
    const found = left.filter(({ tab }) => ofTab === undefined || tab === ofTab);
    const due = found.flatMap((leftOver) => {
      const saved = this.#saves.get(leftOver.tab) ?? 0;
      return leftOver.recent.parts
        .filter(({ save }) => save > saved)
        .map(({ at = '', save, changes }) => ({ leftOver, at, save, changes }));
    });
    const unreadable = new Set<LeftOver>();
    let plan = this.#store.data;
    // In chronological order, because one tab may have continued the work of another.
    for (const { leftOver, save, changes } of due.sort(
      (one, other) => Number(one.at > other.at) - Number(one.at < other.at),
    )) {
      if (unreadable.has(leftOver)) continue;
      try {
        plan = upgradePlan(takeInChanges(plan, changes));
        this.#saves.set(leftOver.tab, Math.max(save, this.#saves.get(leftOver.tab) ?? 0));
        this.#store.noteLeftOver(leftOver.tab, save);
      } catch (error) {
        // Losing the last change is better than not opening the plan. The entry is kept for a build that can read it.
        console.error(error);
        unreadable.add(leftOver);
      }
    }
    if (plan !== this.#store.data) {
      this.#store.takeOver(plan);
      // Counted as an edit, because the account doesn't have these changes either.
      this.#plan.noteEdit();
    }
    return found.filter((leftOver) => !unreadable.has(leftOver));
  }

  /** Deletes entries that have been applied, after the plan was safely stored. */
  async drop(taken: readonly LeftOver[]): Promise<void> {
    if (this.#store.isLasting) await this.#recent.drop(taken);
  }
}
