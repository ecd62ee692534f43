import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanRepository } from '#store/repository.ts';
import type { PlanMark, PlanSave, SaveOutcome } from '#store/stored-plan.ts';

let savers = 0;

/** A tab that saves one whole plan after another. */
export class PlanSaver {
  readonly repository: PlanRepository;
  readonly #tab = `tab-${++savers}`;
  #base: PlanMark | undefined;
  #saves = 0;

  constructor(repository: PlanRepository) {
    this.repository = repository;
  }

  /** Opens the plan as a visit does. */
  static async open(repository: PlanRepository): Promise<PlanSaver> {
    const saver = new PlanSaver(repository);
    const found = await repository.load();
    if (found.kind === 'data') saver.#base = found.state.mark;
    return saver;
  }

  async save(plan: PlanDocument): Promise<SaveOutcome['kind']> {
    return this.#note(await this.repository.save(this.#next(), () => JSON.stringify(plan)));
  }

  saveSync(plan: PlanDocument): SaveOutcome['kind'] | undefined {
    const outcome = this.repository.saveSync?.(this.#next(), () => JSON.stringify(plan));
    return outcome && this.#note(outcome);
  }

  #next(): PlanSave {
    return { tab: this.#tab, number: ++this.#saves, base: this.#base, changes: undefined };
  }

  #note(outcome: SaveOutcome): SaveOutcome['kind'] {
    if (outcome.kind === 'saved') this.#base = outcome.mark;
    return outcome.kind;
  }
}
