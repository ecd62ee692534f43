import './vision-card.css';
import type { Photo } from '#foundation/basic-types.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { memo } from '#foundation/ui/parts.ts';
import type { PillarVision } from '#plan/document/goal-types.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import { hasPhoto } from '#plan/goals/visions.ts';
import { movableRow } from '#shell/sidebar/movable-row.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openVisionEditor } from './vision-editor.ts';
import { renderVisionFace } from './vision-face.ts';

/**
 * The width of each photo divided by its height, once it has loaded. The next card with this photo has the right shape
 * from the start.
 */
const shapes = new Map<string, number>();

/** Gives a card the shape of its photo. The style sheet limits it. */
function takeShape(card: HTMLElement, { url, imageId }: Photo): void {
  const key = url || imageId || '';
  const set = (shape: number | undefined) => shape && card.style.setProperty('--shape', String(shape));
  set(shapes.get(key));
  // The `load` event doesn't bubble, so it has to be captured.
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
  // The button covers the whole card. Screen readers read the text of the card separately.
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

/** A card for a vision, which opens it and can be dragged. The page decides where it can be dropped. */
export const renderVisionCard = memo((_store, vision) => vision.id, drawVisionCard);
