import { hueColor } from '#foundation/hue-colours.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** The hue of a pillar, or the default hue if there is none. */
export function pillarHue(_plan: PlanDocument, pillar: Pick<Pillar, 'hue'> | null | undefined): number {
  return pillar?.hue ?? 190;
}

/** The colour of a pillar. */
export function pillarColor(plan: PlanDocument, pillar: Pick<Pillar, 'hue'> | null | undefined): string {
  return hueColor(pillarHue(plan, pillar));
}

/** The colour of the tasks of a pillar; the person can give all tasks one colour. */
export function taskDotColor(plan: PlanDocument, pillar: Pick<Pillar, 'hue'> | null | undefined): string {
  return hueColor(plan.settings.taskHue ?? pillarHue(plan, pillar));
}
