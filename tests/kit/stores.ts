import { changesBetween } from '#store/changes-between.ts';
import { takePicture } from '#store/plan-picture.ts';
import { PlanStore } from '#store/plan-store.ts';
import { makePlan } from './plans.ts';

/** A store that looks at every record after each commit, and fails when an operation has not taken what it changed. */
export class WatchfulStore extends PlanStore {
  protected override noteRecent(): void {
    const missed = changesBetween(this.picture, takePicture(this.plan, this.picture));
    if (Object.keys(missed).length > 0) throw new Error(`A commit has missed ${JSON.stringify(missed)}`);
    super.noteRecent();
  }
}

/** A plan store over a small plan, made of what `makePlan` takes; what it saves goes nowhere. */
export function makeStore(records: Parameters<typeof makePlan>[0] = {}): PlanStore {
  return new WatchfulStore(makePlan(records), { save: async () => {} });
}
