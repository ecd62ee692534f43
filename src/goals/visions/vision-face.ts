import './vision-face.css';
import { buildElement } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { photoView } from '#notes/pictures/photo-view.ts';
import type { PillarVision } from '#plan/document/goal-types.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import { hasPhoto } from '#plan/goals/visions.ts';
import type { PlanStore } from '#store/plan-store.ts';

const iconSizes = { card: 40, big: 72 } as const;

/** The photo of a vision, or otherwise its icon in the colour of its pillar. Undefined if it has neither. */
export function renderVisionFace(
  { data }: Pick<PlanStore, 'data'>,
  { photo, glyph, title, pillarId }: PillarVision,
  size: keyof typeof iconSizes,
): HTMLElement | undefined {
  const look = `vision-face is-${size}`;
  if (hasPhoto(photo)) return photoView(look, photo, title || 'Vision');
  if (!glyph) return undefined;
  const pillar = pillarById(data, pillarId);
  const colour = pillar && pillarColor(data, pillar);
  return buildElement(
    'div',
    { class: `${look} is-icon`, style: { '--tint': colour } },
    renderGlyph(glyph, colour, iconSizes[size]),
  );
}
