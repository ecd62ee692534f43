import { recordById } from '#foundation/records.ts';
import { numberRecords, stepRecord } from '#plan/document/neighbours.ts';
import type { Recap, RecapRun, RecapStep } from '#plan/document/review-types.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';

const now = () => new Date().toISOString();

/** When the last reviews were. */
export const recapReads = {
  /** When a daily review was last finished. */
  lastDailyClose(this: PlanStore): string | null {
    const runs = this.data.recaps.flatMap((recap) => (recap.cadence === 'daily' && recap.lastRunAt) || []);
    return runs.sort().at(-1) ?? null;
  },
};

/** Regular reviews, and going through one. */
export const recapOperations = {
  addRecap(this: PlanStore, name: string, cadence: Recap['cadence'], anchor: number | null = null): Recap {
    const recap: Recap = {
      id: this.id('rc'),
      name: name.trim() || 'New recap',
      cadence,
      anchor,
      enabled: true,
      steps: [],
      lastRunAt: null,
      order: this.data.recaps.length,
    };
    this.data.recaps.push(recap);
    return recap;
  },

  updateRecap(this: PlanStore, id: string, changes: Partial<Omit<Recap, 'id'>>): void {
    const recap = this.edit('recaps', id);
    if (!recap) return;
    Object.assign(recap, changes);
  },

  deleteRecap(this: PlanStore, id: string): void {
    this.checkpoint('Deleted the recap');
    this.data.recaps = this.data.recaps.filter((recap) => recap.id !== id);
  },

  /** Adds a section to a review. A review has each section at most once. */
  addRecapStep(this: PlanStore, recapId: string, scope: string): RecapStep | null {
    const recap = this.edit('recaps', recapId);
    if (!recap || recap.steps.some((other) => other.scope === scope)) return null;
    const order = recap.steps.length;
    const step: RecapStep = { id: this.id('rs'), scope, enabled: true, staleDays: null, limit: 10, order };
    recap.steps.push(step);
    return step;
  },

  updateRecapStep(
    this: PlanStore,
    recapId: string,
    stepId: string,
    changes: Partial<Omit<RecapStep, 'id'>>,
  ): void {
    const step = recordById(this.edit('recaps', recapId)?.steps, stepId);
    if (!step) return;
    Object.assign(step, changes);
  },

  removeRecapStep(this: PlanStore, recapId: string, stepId: string): void {
    const recap = this.edit('recaps', recapId);
    if (!recap || !recordById(recap.steps, stepId)) return;
    recap.steps = recap.steps.filter((step) => step.id !== stepId);
    numberRecords(recap.steps.toSorted((a, b) => a.order - b.order));
  },

  /** Moves a section of a review some places up or down. */
  moveRecapStep(this: PlanStore, recapId: string, stepId: string, step: number): void {
    stepRecord(this.edit('recaps', recapId)?.steps ?? [], stepId, step);
  },

  startRecapRun(this: PlanStore, recapId: string): RecapRun {
    const run: RecapRun = {
      id: this.id('rr'),
      recapId,
      startedAt: now(),
      finishedAt: null,
      decisions: [],
      note: '',
    };
    this.data.recapRuns.unshift(run);
    trackEvent('review_started', { kind: 'recap' });
    return run;
  },

  /** Notes what was decided about a record, which then counts as reviewed. */
  recordDecision(this: PlanStore, runId: string, scope: string, objectId: string, action: string): void {
    this.edit('recapRuns', runId)?.decisions.push({ scope, objectId, action, at: now() });
    this.markReviewed(objectId);
  },

  markReviewed(this: PlanStore, id: string): void {
    this.data.reviewedAt[id] = now();
  },

  /** Stores the person's note while the review is still going on. */
  noteOnRecapRun(this: PlanStore, runId: string, note: string): void {
    const run = this.edit('recapRuns', runId);
    if (!run || run.note === note) return;
    run.note = note;
  },

  finishRecapRun(this: PlanStore, runId: string, note = ''): void {
    const run = this.edit('recapRuns', runId);
    if (!run) return;
    const finishedAt = now();
    Object.assign(run, { finishedAt, note });
    const recap = this.edit('recaps', run.recapId);
    if (recap) recap.lastRunAt = finishedAt;
    trackEvent('review_completed', { kind: 'recap', cadence: recap?.cadence ?? 'none' });
  },

  abandonRecapRun(this: PlanStore, runId: string): void {
    trackEvent('review_skipped', { kind: 'recap' });
    this.data.recapRuns = this.data.recapRuns.filter((run) => run.id !== runId);
  },
};
