import './vision-card.css';
import type { Photo } from '#foundation/basic-types.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { kept } from '#foundation/ui/parts.ts';
import type { PillarVision } from '#plan/document/goal-types.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import { hasPhoto } from '#plan/goals/visions.ts';
import { movableRow } from '#shell/sidebar/movable-row.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openVisionEditor } from './vision-editor.ts';
import { renderVisionFace } from './vision-face.ts';

/** How wide each photo is for its height, once it was seen: so its card has its shape from the start the next time. */
const shapes = new Map<string, number>();

/** Gives a card the shape of its photo, within limits. */
function takeShape(card: HTMLElement, { url, imageId }: Photo): void {
  const key = url || imageId || '';
  const set = (shape: number | undefined) => shape && card.style.setProperty('--shape', String(shape));
  set(shapes.get(key));
  // Only the image itself is told that it has loaded.
  card.addEventListener(
    'load',
    ({ target }) => {
      if (!(target instanceof HTMLImageElement) || !target.naturalHeight) return;
      shapes.set(key, target.naturalWidth / target.naturalHeight);
      set(shapes.get(key));
    },
    true,
  );
}

function drawVisionCard(store: PlanStore, vision: PillarVision): HTMLElement {
  const { id, title, description, photo, pillarId, showTitle, showDescription } = vision;
  const face = renderVisionFace(store, vision, 'card');
  const name = showTitle !== false && title;
  const words = showDescription !== false && description.trim();
  const isEmpty = !face && !name && !words;
  const text: Child[] = [
    name && makeDiv('vision-title', name),
    words && makeDiv('vision-words', words),
    isEmpty && makeDiv('vision-title is-quiet', title || 'Vision'),
  ].filter(Boolean);
  // It lies over all of the card: what the card shows is read beside it.
  const open = makeButton('vision-open');
  open.ariaLabel = title ? `Vision: ${title}` : 'Vision';
  const pillar = pillarById(store.data, pillarId);
  const card = buildElement(
    'div',
    {
      class: `vision-card ${hasPhoto(photo) ? 'has-photo' : face ? 'has-icon' : 'is-words'}`,
      style: { '--tint': pillar && pillarColor(store.data, pillar) },
      dataset: { pvision: id },
      onClick: () => openVisionEditor(store, id),
    },
    face,
    text.length > 0 && makeDiv('vision-text', text),
    open,
  );
  if (hasPhoto(photo)) takeShape(card, photo);
  return movableRow(card, id, 'pvision');
}

/** A vision as a card, which opens it and can be put elsewhere; where to, the page says that shows it. */
export const renderVisionCard = kept((_store, vision) => vision.id, drawVisionCard);
