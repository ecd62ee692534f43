import './pillar-page.css';
import { monthDayOrYear } from '#foundation/dates.ts';
import { latest } from '#foundation/records.ts';
import { bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { emptyText, pageTrail, sectionHead } from '#foundation/ui/page-text.ts';
import { part } from '#foundation/ui/parts.ts';
import { isSideWindowOpen } from '#foundation/ui/side-window.ts';
import { renderProseField } from '#goals/popover/prose-field.ts';
import { renderVisionCard } from '#goals/visions/vision-card.ts';
import { addVisionAndEdit } from '#goals/visions/vision-editor.ts';
import type { Goal, Pillar } from '#plan/document/goal-types.ts';
import { goalCategory } from '#plan/goals/goal-categories.ts';
import { goalsOfPillar } from '#plan/goals/goal-queries.ts';
import { milestonesOf } from '#plan/goals/milestones.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { satisfactionColor, satisfactionLabels } from '#plan/goals/pillar-words.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { openScreen } from '#shell/openers.ts';
import type { PageContext } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { pillarGlyph, pillarGlyphButton } from './pillar-card.ts';
import { createForPillar, renderPillarItems } from './pillar-items.ts';
import { openPillarSettings, pillarSettingsKey } from './pillar-settings.ts';

type Navigation = Pick<ShellHooks, 'go'>;

function titleRow(store: PlanStore, pillar: Pillar, { go }: Navigation): HTMLElement {
  const { id, name, system } = pillar;
  const title = (content: Child) => buildElement('h1', { class: 'page-title' }, content);
  const chip = makeSpan('chip', 'Pillar');
  if (system) {
    return makeDiv(
      'title-row wrap-row',
      makeSpan('pillar-glyph', pillarGlyph(store, pillar, 22)),
      title(name),
      chip,
    );
  }
  const rename = (typed: string) => store.renamePillar(id, typed);
  const isOpen = isSideWindowOpen(pillarSettingsKey(id));
  const gear = makeButton(
    isOpen ? 'icon-btn on' : 'icon-btn',
    () => openPillarSettings(store, id, () => go('pillars')),
    buildIcon(iconPaths.gear, 16),
  );
  gear.title = `${name} Settings`;
  gear.ariaLabel = gear.title;
  gear.ariaPressed = String(isOpen);
  return makeDiv(
    'title-row wrap-row',
    pillarGlyphButton(store, pillar, 22),
    title(renameableLabel(name, '', rename)),
    chip,
    gear,
  );
}

/** The buttons that rate the pillar. The desired rating is marked too. */
function scoreRow(store: PlanStore, pillar: Pillar): HTMLElement {
  const { id, satisfaction, desiredSatisfaction } = pillar;
  return buildElement(
    'div',
    {
      class: 'pillar-score',
      role: 'group',
      'aria-label': 'Satisfaction',
      style: { '--level': satisfactionColor(satisfaction) },
    },
    Object.entries(satisfactionLabels).map(([text, title]) => {
      const level = Number(text);
      const isChosen = level === satisfaction;
      const set = () => store.setSatisfaction(id, isChosen ? null : level);
      const isWanted = level === desiredSatisfaction && !isChosen;
      const look = isChosen ? 'pillar-level on' : isWanted ? 'pillar-level is-wanted' : 'pillar-level';
      const button = makeButton(look, set, text);
      button.title = title;
      button.ariaPressed = String(isChosen);
      return button;
    }),
  );
}

/** The rating of the pillar and the person's notes about it. */
function reflection(store: PlanStore, pillar: Pillar): HTMLElement {
  const notes = [
    ['goingWell', 'What’s going well'],
    ['couldImprove', 'What could improve'],
  ] as const;
  const labelled = (label: string, control: HTMLElement) =>
    makeDiv('pillar-thought', buildElement('span', { 'aria-hidden': 'true' }, label), control);
  return makeDiv(
    'pillar-thoughts',
    labelled('Satisfaction', scoreRow(store, pillar)),
    notes.map(([field, label]) => {
      const save = (text: string, writer: HTMLElement) =>
        store.goOn(writer, 'Changed the pillar', () =>
          store.updatePillar(pillar.id, { [field]: text || undefined }),
        );
      const stored = () => latest(store.data.pillars, pillar)[field];
      const prose = renderProseField(label, stored, label, save);
      prose.rows = 2;
      return labelled(label, prose);
    }),
  );
}

/** The next milestone of a goal, or otherwise its target date. */
function nextStep(goal: Goal): string | undefined {
  const milestone = milestonesOf(goal).find(({ reached }) => !reached);
  if (!milestone) return goal.targetDate ? `By ${monthDayOrYear(goal.targetDate)}` : undefined;
  return `Next: ${milestone.title}${milestone.date ? ` · ${monthDayOrYear(milestone.date)}` : ''}`;
}

function goalButton(store: PlanStore, goal: Goal): HTMLElement {
  const open = () => openScreen('openGoalPopover', store, goal.id, button);
  const next = nextStep(goal);
  const button = makeButton(
    'pillar-goal',
    open,
    makeSpan('pillar-goal-kind', 'Goal'),
    makeSpan('pillar-goal-title', goal.title),
    next && makeSpan('pillar-goal-next', next),
  );
  button.dataset.record = `goal:${goal.id}`;
  return button;
}

/** The visions of the pillar, which can be reordered. */
function visionBand(store: PlanStore, pillarId: string): HTMLElement {
  const visions = store.data.pillarVisions
    .filter((vision) => vision.pillarId === pillarId)
    .sort((a, b) => a.order - b.order);
  const add = makeButton('pillar-new', () => addVisionAndEdit(store, pillarId), '+ Vision');
  add.title = 'A new vision: a photo or icon, a title and what you want';
  const band = makeDiv(
    'pillar-visions',
    visions.map((vision) => renderVisionCard(store, vision)),
    add,
  );
  const ids = visions.map(({ id }) => id);
  bindSortableDrop(band, '[data-pvision]', {
    kind: 'pvision',
    accepts: ({ id }) => ids.includes(id),
    drop({ id }, index) {
      store.batch('Moved a vision', () => store.reorderPillarVision(ids, id, index));
    },
  });
  return band;
}

/** The goals and visions of the pillar. */
function wishes(store: PlanStore, { id }: Pillar): HTMLElement {
  const goals = goalsOfPillar(store.data, id).filter((goal) => goalCategory(goal) === 'goal');
  return buildElement(
    'section',
    { class: 'pillar-wishes' },
    sectionHead('Goals and vision board'),
    makeDiv(
      'pillar-goals',
      goals.map((goal) => goalButton(store, goal)),
      makeButton('pillar-new', () => createForPillar(store, 'goal', id), '+ Goal'),
    ),
    visionBand(store, id),
  );
}

/** The page of a pillar: its rating, its goals and visions, and all other items that belong to it. */
export function renderPillarPage({ store, query, go }: PageContext): HTMLElement {
  const pillar = pillarById(store.data, query);
  if (!pillar) {
    return makeDiv(
      'view',
      makeButton('mini-btn', () => go('pillars'), '← Pillars'),
      emptyText('Not found'),
    );
  }
  return buildElement(
    'div',
    { class: 'view pillar-view', style: { '--pillar': pillarColor(store.data, pillar) } },
    pageTrail('All pillars', () => go('pillars'), pillar.name),
    titleRow(store, pillar, { go }),
    !pillar.system && reflection(store, pillar),
    part('wishes', () => wishes(store, pillar)),
    part('items', () => renderPillarItems(store, pillar, { go })),
  );
}
