import './board-settings.css';
import { recordById } from '#foundation/records.ts';
import { buildCheckList } from '#foundation/ui/choices.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { selectRow } from '#foundation/ui/setting-rows.ts';
import { openSideWindow, settingsRow } from '#foundation/ui/side-window.ts';
import { swapWithNeighbour } from '#plan/document/neighbours.ts';
import type { VisionBoardColumn } from '#plan/document/settings-types.ts';
import { goalCategoryPlurals } from '#plan/goals/goal-categories.ts';
import {
  boardPillars,
  boardStages,
  hiddenStages,
  isNoPillarShown,
  noPillarKey,
  pillarBoard,
  shownStages,
} from '#plan/goals/vision-board.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeBoard, ownColumnsOf, removeColumn, renameColumn } from './board-changes.ts';

/** The key of the side window with the settings of the Vision board. */
export const boardSettingsKey = 'vision-board';

const views = [
  { id: 'pillar', label: 'By pillar' },
  { id: 'custom', label: 'Custom columns' },
] as const;

function rowChips(store: PlanStore): HTMLElement {
  const choices = boardStages.map((id) => ({
    id,
    label: id === 'vision' ? 'Vision' : goalCategoryPlurals[id],
  }));
  return buildCheckList('Rows', choices, shownStages(store.data), (picked) => {
    const known: readonly string[] = boardStages;
    const others = hiddenStages(store.data).filter((stage) => !known.includes(stage));
    changeBoard(store, { hiddenStages: [...others, ...known.filter((stage) => !picked.includes(stage))] });
  });
}

function pillarChips(store: PlanStore): HTMLElement {
  const { data } = store;
  const hidden = data.settings.visionBoard?.hiddenPillars ?? [];
  const choices = [
    ...boardPillars(data).map(({ id, name }) => ({ id, label: name })),
    { id: noPillarKey, label: 'No pillar' },
  ];
  const isShown = (id: string) =>
    id === noPillarKey ? isNoPillarShown(data, pillarBoard(data).looseGoals) : !hidden.includes(id);
  const shown = choices.map(({ id }) => id).filter(isShown);
  return buildCheckList('Columns', choices, shown, (picked) => {
    changeBoard(store, {
      hiddenPillars: choices.map(({ id }) => id).filter((id) => !picked.includes(id)),
    });
  });
}

function columnLine(store: PlanStore, { id, name }: VisionBoardColumn): HTMLElement {
  const mover = (sign: string, way: string, step: 1 | -1) => {
    const move = () => {
      const customColumns = swapWithNeighbour(ownColumnsOf(store), id, step);
      if (customColumns) changeBoard(store, { customColumns });
    };
    const button = makeButton('icon-btn', move, sign);
    button.title = `Move ${name} ${way}`;
    button.ariaLabel = button.title;
    return button;
  };
  const { goals, settings } = store.data;
  const placed = Object.entries(settings.visionBoard?.customPlacements ?? {}).filter(
    ([item, column]) =>
      column === id && (recordById(store.data.pillarVisions, item) ?? recordById(goals, item)),
  ).length;
  const line = makeDiv(
    'vb-column-line wrap-row',
    renameableLabel(name, 'vb-column-name', (typed) => renameColumn(store, id, typed)),
    mover('↑', 'earlier', -1),
    mover('↓', 'later', 1),
    confirmButton({
      label: 'Remove',
      confirm: placed > 0 ? `Move ${placed} to Unsorted` : 'Delete column',
      title: placed > 0 ? 'Its visions and goals stay on the Vision board.' : 'Remove this column.',
      key: `vision-column:${id}`,
      onConfirm() {
        removeColumn(store, id);
      },
    }),
  );
  line.dataset.record = `column:${id}`;
  return line;
}

/** Opens the settings of the Vision board. */
export function openVisionBoardSettings(store: PlanStore): void {
  openSideWindow({
    key: boardSettingsKey,
    draw() {
      const view = store.data.settings.visionBoard?.view ?? 'pillar';
      const isCustom = view === 'custom';
      const organize = selectRow('Organize', view, views, (picked) => {
        changeBoard(store, { view: picked });
      });
      const columns = ownColumnsOf(store).map((column) => columnLine(store, column));
      return {
        kind: 'Page',
        name: 'Vision board',
        panes: [
          {
            id: 'general',
            label: 'General',
            body: [
              organize,
              settingsRow('Rows', rowChips(store), { wide: true }),
              !isCustom && settingsRow('Pillars', pillarChips(store), { wide: true }),
            ],
          },
          {
            id: 'columns',
            label: 'Custom columns',
            body: [
              isCustom &&
                columns.length > 0 &&
                settingsRow('Columns', makeDiv('vb-column-lines', columns), { wide: true }),
            ],
          },
        ],
      };
    },
  });
}
