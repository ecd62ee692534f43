import { takeInChanges } from '#plan/sync/take-in-changes.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { LeftOver, RecentList } from '#store/recent-list.ts';
import { type PlanMark, saveOf } from '#store/stored-plan.ts';
import type { DevicePlan } from './device-plan.ts';

/** What was done in tabs that ended before they could save it. */
export class LeftOvers {
  readonly #plan: DevicePlan;
  readonly #store: PlanStore;
  readonly #recent: RecentList;
  /** The number of the last save of each tab that is known to be in the plan. */
  readonly #saves: Map<string, number>;

  constructor(plan: DevicePlan, recent: RecentList, saves: Readonly<Record<string, number>>) {
    this.#plan = plan;
    this.#store = plan.store;
    this.#recent = recent;
    this.#saves = new Map(Object.entries(saves));
  }

  /** Notes that the plan has a save in it, so that it is not taken for left over. */
  noteTaken(mark: PlanMark): void {
    const save = saveOf(mark);
    if (save) this.#saves.set(save.tab, save.number);
  }

  /** Notes all the saves that a stored plan has in it. */
  noteAllTaken(saves: Readonly<Record<string, number>>): void {
    for (const [tab, number] of Object.entries(saves)) this.#saves.set(tab, number);
  }

  /** Does to the plan what a tab has left, or every tab. What it gives can go once the plan is saved. */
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
    // One tab may have gone on from what another did.
    for (const { leftOver, save, changes } of due.sort(
      (one, other) => Number(one.at > other.at) - Number(one.at < other.at),
    )) {
      if (unreadable.has(leftOver)) continue;
      try {
        plan = upgradePlan(takeInChanges(plan, changes));
        this.#saves.set(leftOver.tab, Math.max(save, this.#saves.get(leftOver.tab) ?? 0));
        this.#store.noteLeftOver(leftOver.tab, save);
      } catch (error) {
        // The plan is worth more than its last change, which stays for a build that can read it.
        console.error(error);
        unreadable.add(leftOver);
      }
    }
    if (plan !== this.#store.data) {
      this.#store.takeOver(plan, true);
      // The account lacks it as well.
      this.#plan.noteEdit();
    }
    return found.filter((leftOver) => !unreadable.has(leftOver));
  }

  /** Removes what was taken in, once it is saved for good. */
  async drop(taken: readonly LeftOver[]): Promise<void> {
    if (this.#store.isLasting) await this.#recent.drop(taken);
  }
}
