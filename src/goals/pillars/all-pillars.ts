import './all-pillars.css';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { showFieldError, textInput } from '#foundation/ui/fields.ts';
import { emptyText, sectionHead } from '#foundation/ui/page-text.ts';
import { memo } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { type SelectChoice, selectControl } from '#foundation/ui/setting-rows.ts';
import { nameTaken, nameTakenMessage } from '#plan/document/names.ts';
import type { PillarsGrouping, PillarsLayout, PlanSettings } from '#plan/document/settings-types.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import type { PageContext } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { addNewPillar } from '#tasks/capture/add-new-item.ts';
import { renderPillarColumns } from './pillar-columns.ts';

/** Whether the form for a new pillar is open. */
const isComposing = new Signal(false);

const layouts: readonly SelectChoice<PillarsLayout>[] = [
  { id: 'stacked', label: 'Stacked' },
  { id: 'columns', label: 'Columns' },
  { id: 'rows', label: 'Rows' },
];

const groupings: readonly SelectChoice<PillarsGrouping>[] = [
  { id: 'none', label: 'None' },
  { id: 'satisfaction', label: 'Satisfaction' },
  { id: 'custom', label: 'Custom' },
];

function viewControls(store: PlanStore): HTMLElement {
  const { pillarsLayout = 'stacked', pillarsGroup = 'none' } = store.data.settings;
  const set = (changes: Partial<PlanSettings>) => store.updateSettings(changes);
  const control = (name: string, select: HTMLSelectElement) =>
    makeDiv('pillars-control wrap-row', buildElement('span', { 'aria-hidden': 'true' }, name), select);
  return makeDiv(
    'pillars-controls',
    pillarsGroup === 'none' &&
      control(
        'Layout',
        selectControl('Layout', pillarsLayout, layouts, (picked) => set({ pillarsLayout: picked })),
      ),
    control(
      'Group',
      selectControl('Group', pillarsGroup, groupings, (picked) => set({ pillarsGroup: picked })),
    ),
  );
}

/** The form for a new pillar. Its element is kept through redraws, so the typed text stays too. */
const renderComposer = memo(
  () => 'new pillar',
  (store: PlanStore): HTMLElement => {
    const close = () => {
      isComposing.value = false;
      drawNow();
      // The button comes back when the form closes, and gets the focus.
      document.querySelector<HTMLElement>('.pillar-compose')?.focus();
    };
    const name = textInput('Health, Marriage, Money, Craft…');
    name.ariaLabel = 'Name';
    const create = () => {
      const typed = name.value.trim();
      if (nameTaken(store.data, 'pillar', typed)) {
        showFieldError(name, nameTakenMessage('pillar', typed));
        return;
      }
      if (typed) addNewPillar(store, typed);
      close();
    };
    name.addEventListener('keydown', (event) => {
      if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
      event.preventDefault();
      event.stopPropagation();
      if (event.key === 'Enter') create();
      else close();
    });
    queueMicrotask(() => name.focus());
    return buildElement(
      'section',
      { class: 'pillar-composer', 'aria-label': 'A new pillar' },
      buildElement('h3', null, 'A new pillar'),
      makeDiv('pillar-composer-name', name),
      makeButton('mini-btn is-main', create, 'Create'),
      makeButton('mini-btn', close, 'Cancel'),
    );
  },
);

/** The page with all pillars, in the person's order and groups. */
export function renderAllPillarsPage({ store, go }: PageContext): HTMLElement {
  const compose = () => {
    isComposing.value = true;
  };
  const hasPillars = userPillars(store.data).length > 0;
  return makeDiv(
    'view pillars-view',
    makeDiv(
      'title-row wrap-row',
      buildElement('h1', { class: 'page-title' }, 'All pillars'),
      viewControls(store),
    ),
    sectionHead('Your pillars'),
    isComposing.value && renderComposer(store),
    hasPillars && renderPillarColumns(store, { go }),
    !hasPillars &&
      !isComposing.value && [
        emptyText('What always matters in your life? Health, family, work: each can be a pillar.'),
        makeButton('mini-btn pillar-compose', compose, '+ Pillar'),
      ],
  );
}
