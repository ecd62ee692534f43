import type { Pillar } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** How strongly a hue is painted beside the theme's own strength. */
export type HueShade = 'dark' | 'same' | 'light' | 'muted';

const saturation = 'var(--pillar-sat)';
const lightness = 'var(--pillar-light)';

const shadeParts: Readonly<Record<HueShade, string>> = {
  same: `${saturation} ${lightness}`,
  dark: `${saturation} calc(${lightness} - 16%)`,
  light: `${saturation} calc(${lightness} + 16%)`,
  muted: `calc(${saturation} * 0.35) ${lightness}`,
};

/** The colour of a hue in a shade; how strong and light it is comes from the theme. */
export function hueShade(hue: number, shade: HueShade = 'same'): string {
  return `hsl(${hue} ${shadeParts[shade] ?? shadeParts.same})`;
}

/** The colour of a hue. */
export function hueColor(hue: number): string {
  return hueShade(hue);
}

/** The hue of a pillar, also where there is none. */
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
