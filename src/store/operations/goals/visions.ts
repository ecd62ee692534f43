import { orderAfter } from '#foundation/ordering.ts';
import type { PillarVision } from '#plan/document/goal-types.ts';
import { assignChanges, type Changes, withoutAbsent } from '#plan/document/record-fields.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Visions: pictures of what life in a pillar should be like. */
export const visionOperations = {
  addPillarVision(this: PlanStore, pillarId: string, fields: Changes<PillarVision> = {}): PillarVision {
    this.checkpoint('Added a vision');
    const vision: PillarVision = {
      id: this.id('pv'),
      pillarId,
      title: '',
      description: '',
      order: orderAfter(this.data.pillarVisions.filter((other) => other.pillarId === pillarId)),
      createdAt: new Date().toISOString(),
      ...withoutAbsent(fields),
    };
    this.data.pillarVisions.push(vision);
    trackEvent('vision_created');
    return vision;
  },

  updatePillarVision(this: PlanStore, id: string, changes: Changes<PillarVision>): void {
    const vision = this.edit('pillarVisions', id);
    if (!vision) return;
    this.checkpoint('Changed a vision');
    assignChanges(vision, changes);
  },

  deletePillarVision(this: PlanStore, id: string): void {
    this.deletion('Deleted a vision');
    this.data.pillarVisions = this.data.pillarVisions.filter((vision) => vision.id !== id);
  },
};
