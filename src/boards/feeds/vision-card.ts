import './vision-card.css';
import { utcDateOfKey } from '#foundation/dates.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { photoView } from '#notes/pictures/photo-view.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { goalCategory, goalCategoryLabels } from '#plan/goals/goal-categories.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById, userPillarId } from '#plan/goals/pillars.ts';
import { hasPhoto } from '#plan/goals/visions.ts';
import type { VisionCardField } from '#plan/pages/display-options.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';

const monthAndYear = new Intl.DateTimeFormat(undefined, { month: 'short', year: 'numeric', timeZone: 'UTC' });

function metaLine({ data }: PlanStore, goal: Goal, fields: Record<VisionCardField, boolean>): Child[] {
  const pillar = fields.pillar && pillarById(data, userPillarId(data, goal.pillarId));
  return [
    pillar &&
      buildElement(
        'span',
        { class: 'vcard-pillar', style: { '--dot': pillarColor(data, pillar) } },
        pillar.name,
      ),
    fields.date && goal.targetDate && makeSpan('', monthAndYear.format(utcDateOfKey(goal.targetDate))),
    fields.stage && makeSpan('', goalCategoryLabels[goalCategory(goal) ?? 'dream']),
  ].filter(Boolean);
}

/** A goal as a card with its photo and the chosen details. */
export function renderGoalVisionCard(
  store: PlanStore,
  goal: Goal,
  fields: Record<VisionCardField, boolean>,
): HTMLElement {
  const { id, title, outcome, photo } = goal;
  const category = goalCategory(goal) ?? 'dream';
  const open = () => openScreen('openGoalPopover', store, id, card);
  const meta = metaLine(store, goal, fields);
  const parts = [
    fields.title && makeDiv('vcard-title', title),
    fields.outcome && outcome && outcome !== title && makeDiv('vcard-outcome', outcome),
    meta.length > 0 && makeDiv('vcard-meta', meta),
  ].filter(Boolean);
  const card = buildElement(
    'div',
    {
      class: 'vcard',
      dataset: { feedItem: id, category },
      role: 'button',
      tabIndex: 0,
      'aria-label': fields.title ? null : title,
      onClick: open,
      onKeyDown: (event) => {
        if (event.target !== card || (event.key !== 'Enter' && event.key !== ' ')) return;
        event.preventDefault();
        open();
      },
    },
    fields.photo && hasPhoto(photo) && photoView('vcard-photo', photo, title),
    parts.length > 0 && makeDiv('vcard-body', parts),
    category === 'achieved' && makeSpan('vcard-stamp', 'Achieved'),
  );
  return makeDraggable(card, id, 'vision');
}
