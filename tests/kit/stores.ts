import { changesBetween } from '#store/changes-between.ts';
import { takePicture } from '#store/plan-picture.ts';
import { PlanStore } from '#store/plan-store.ts';
import { makePlan } from './plans.ts';

/**
 * A store that checks every record after each commit, and fails when an operation has changed a record without taking
 * it first.
 */
export class WatchfulStore extends PlanStore {
  protected override noteRecent(): void {
    const missed = changesBetween(this.picture, takePicture(this.plan, this.picture));
    if (Object.keys(missed).length > 0) throw new Error(`A commit has missed ${JSON.stringify(missed)}`);
    super.noteRecent();
  }
}

/** A plan store with a small plan, made from the same records as by `makePlan`. Nothing is really saved. */
export function makeStore(records: Parameters<typeof makePlan>[0] = {}): PlanStore {
  return new WatchfulStore(makePlan(records), { save: async () => {} });
}
