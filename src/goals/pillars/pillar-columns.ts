import { placeOfId } from '#foundation/records.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { bindDropTarget, bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import type { PillarGroup, PillarsLayout } from '#plan/document/settings-types.ts';
import { type PillarColumn, pillarColumns } from '#plan/goals/pillar-columns.ts';
import { satisfactionColor, satisfactionLabel } from '#plan/goals/pillar-words.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderPillarCard } from './pillar-card.ts';

/** Moves a pillar into a column, to the position `index`. */
function dropPillar(store: PlanStore, column: PillarColumn, id: string, index: number): void {
  const ids = column.pillars.map((pillar) => pillar.id);
  const isNew = !ids.includes(id);
  store.batch('Moved the pillar', () => {
    if (isNew && column.by === 'satisfaction') store.setSatisfaction(id, column.satisfaction);
    if (isNew && column.by === 'custom') store.setPillarGroup(id, column.group?.id ?? null);
    store.reorderPillar(isNew ? ids.toSpliced(index, 0, id) : ids, id, index);
  });
}

const groupsOf = ({ data }: PlanStore): readonly PillarGroup[] => data.settings.pillarGroups ?? [];

/** The head of a group, with buttons to move, rename and delete it. */
function groupHead(store: PlanStore, { id, name }: PillarGroup): HTMLElement {
  const at = placeOfId(groupsOf(store), id);
  const mover = (sign: string, title: string, step: number) => {
    const move = () => store.movePillarGroup(id, placeOfId(groupsOf(store), id) + step);
    const button = makeButton('icon-btn', move, sign);
    button.title = title;
    button.ariaLabel = `${title}: ${name}`;
    return button;
  };
  const head = makeDiv(
    'pillar-column-head',
    buildElement(
      'h3',
      null,
      renameableLabel(name, '', (typed) => store.renamePillarGroup(id, typed)),
    ),
    at > 0 && mover('‹', 'Move left', -1),
    at < groupsOf(store).length - 1 && mover('›', 'Move right', 1),
    confirmButton({
      label: '×',
      confirm: `Delete ${name}`,
      title: `Delete the ${name} group. Its pillars move to No group.`,
      name: `Delete ${name}`,
      className: 'icon-btn',
      key: `pillar-group:${id}`,
      onConfirm() {
        store.deletePillarGroup(id);
      },
    }),
  );
  return makeDraggable(head, id, 'pillar-group');
}

function columnHead(store: PlanStore, column: PillarColumn): Child {
  if (column.by === 'none') return null;
  if (column.by === 'custom' && column.group) {
    return groupHead(store, column.group);
  }
  const { satisfaction } = column.by === 'satisfaction' ? column : {};
  return makeDiv(
    'pillar-column-head',
    column.by === 'satisfaction' &&
      buildElement('span', {
        class: 'pillar-dot',
        style: { '--dot': satisfactionColor(satisfaction ?? null) },
      }),
    buildElement('h3', null, column.by === 'custom' ? 'No group' : satisfactionLabel(satisfaction ?? null)),
  );
}

/** The pillars as cards, which can be dragged between columns. */
export function renderPillarColumns(store: PlanStore, { go }: Pick<ShellHooks, 'go'>): HTMLElement {
  const { pillarsLayout = 'stacked' } = store.data.settings;
  const columns = pillarColumns(store.data);
  const shown = new Set(columns.flatMap(({ pillars }) => pillars.map(({ id }) => id)));

  const cards = (column: PillarColumn, look: PillarsLayout) =>
    makeDiv(
      `pillar-cards is-${look}`,
      column.pillars.map((pillar) => renderPillarCard(store, pillar, { go })),
    );
  const takePillars = (element: HTMLElement, column: PillarColumn) => {
    bindSortableDrop(element, '[data-pillar]', {
      kind: 'pillar',
      accepts: ({ id }) => shown.has(id),
      drop({ id }, index) {
        dropPillar(store, column, id, index);
      },
    });
    return element;
  };
  const [only] = columns;
  if (only?.by === 'none') return takePillars(cards(only, pillarsLayout), only);

  const addGroup = () => store.addPillarGroup('New group');
  const adder = makeButton('add-slim', addGroup, '+');
  adder.title = 'Add group';
  adder.ariaLabel = 'Add group';
  return makeDiv(
    'pillar-columns',
    columns.map((column) => {
      const section = buildElement(
        'section',
        { class: 'pillar-column' },
        columnHead(store, column),
        cards(column, 'rows'),
      );
      // Pillars can also be dropped on the head of a column.
      takePillars(section, column);
      const group = column.by === 'custom' ? column.group : undefined;
      if (group) {
        bindDropTarget(section, {
          kind: 'pillar-group',
          accepts: ({ id }) => id !== group.id,
          drop({ id }) {
            store.movePillarGroup(id, placeOfId(groupsOf(store), group.id));
          },
        });
      }
      return section;
    }),
    only?.by === 'custom' && adder,
  );
}
