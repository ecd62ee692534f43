import { recordById } from '#foundation/records.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { configSectionHead, selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { openSideWindow, settingsRow } from '#foundation/ui/side-window.ts';
import type { Dashboard, DashboardRow, FrameLook } from '#plan/document/layout-types.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import { rowNamesOf } from '#plan/pages/arrange-moves.ts';
import { heightPresets, heightText, showChoices } from '#plan/pages/layout-choices.ts';
import { moveLayoutRow, setLayoutRowHeight } from '#plan/pages/layout-edits.ts';
import type { PlanStore } from '#store/plan-store.ts';

type RowEdit = (row: DashboardRow, layout: Dashboard) => void;

/** The settings for the title and the card of a row, a column or a part of the page. */
function frameRows(
  { title = '', showTitle, card }: FrameLook,
  write: (changes: Changes<FrameLook>) => void,
): HTMLElement[] {
  const field = textInput('No title', title);
  field.ariaLabel = 'Title';
  field.addEventListener('change', () => write({ title: field.value.trim() || undefined }));
  return [
    settingsRow('Title', field),
    switchRow({
      label: 'Show title',
      on: showTitle !== false,
      flip: () => write({ showTitle: showTitle === false ? undefined : false }),
    }),
    switchRow({
      label: 'On a card',
      on: Boolean(card),
      flip: () => write({ card: card ? undefined : true }),
    }),
  ];
}

function visibilityRow(row: DashboardRow, part: string, change: (edit: RowEdit) => void): HTMLElement {
  const canHide = row.hidden || part === 'header' || part === 'footer';
  const value = row.hidden ? 'hidden' : row.folded ? 'collapsed' : 'visible';
  const choices = [
    { id: 'visible', label: 'Visible' },
    { id: 'collapsed', label: 'Collapsed' },
    ...(canHide ? [{ id: 'hidden', label: 'Hidden' }] : []),
  ];
  return selectRow('Visibility', value, choices, (picked) =>
    change((stored) =>
      assignChanges(stored, {
        hidden: picked === 'hidden' || undefined,
        folded: picked === 'collapsed' || undefined,
      }),
    ),
  );
}

function heightRow({ height }: DashboardRow, change: (edit: RowEdit) => void): HTMLElement {
  const heights: number[] = heightPresets.map(({ pixels }) => pixels);
  if (!heights.includes(height)) heights.push(height);
  const choices = heights.map((pixels) => ({ id: String(pixels), label: heightText(pixels) }));
  return selectRow('Row height', String(height), choices, (picked) =>
    change(({ id }, layout) => setLayoutRowHeight(layout, id, Number(picked))),
  );
}

function orderButtons({ rows }: Dashboard, row: DashboardRow, change: (edit: RowEdit) => void): HTMLElement {
  const at = rows.indexOf(row);
  const button = (label: string, step: number, isEnd: boolean) => {
    const move = makeButton(
      'mini-btn',
      () => change((stored, layout) => moveLayoutRow(layout, stored.id, layout.rows.indexOf(stored) + step)),
      label,
    );
    move.disabled = isEnd;
    return move;
  };
  return makeDiv(
    'set-buttons',
    button('Move up', -1, at === 0),
    button('Move down', 2, at === rows.length - 1),
  );
}

/** Opens the settings of a row, together with those of one of its columns and of the part of the page that it is in. */
export function openRowSettings(
  store: PlanStore,
  layoutId: string,
  rowId: string,
  columnId: string | undefined,
): void {
  openSideWindow({
    key: `row:${rowId}`,
    draw() {
      const layout = recordById(store.data.dashboards, layoutId);
      const row = recordById(layout?.rows, rowId);
      if (!layout || !row) return undefined;
      const { name, part } = rowNamesOf(layout)[layout.rows.indexOf(row)] ?? { name: 'Row', part: 'body' };
      const column = row.columns.length > 1 ? recordById(row.columns, columnId) : undefined;
      const change = (edit: RowEdit) => {
        store.batch('Changed a row', () =>
          store.editDashboard(layoutId, (stored) => {
            const same = recordById(stored.rows, rowId);
            if (same) edit(same, stored);
          }),
        );
      };
      const body = [
        visibilityRow(row, part, change),
        heightRow(row, change),
        selectRow(
          'Show on',
          row.show ?? 'both',
          showChoices,
          (picked) =>
            change((stored) => assignChanges(stored, { show: picked === 'both' ? undefined : picked })),
          'Which screens this shows on',
        ),
        ...frameRows(row, (changes) => change((stored) => assignChanges(stored, changes))),
        settingsRow('Order', orderButtons(layout, row, change)),
        ...(column
          ? [
              configSectionHead('This column'),
              ...frameRows(column, (changes) =>
                change(({ columns }) => {
                  const stored = recordById(columns, column.id);
                  if (stored) assignChanges(stored, changes);
                }),
              ),
            ]
          : []),
        ...(row.part && row.part !== 'title'
          ? [
              configSectionHead(`The whole ${row.part}`),
              ...frameRows(layout.parts?.[row.part] ?? {}, (changes) =>
                change(({ part: own }, stored) => {
                  if (!own) return;
                  const frame = { ...stored.parts?.[own] };
                  assignChanges(frame, changes);
                  stored.parts = { ...stored.parts, [own]: frame };
                }),
              ),
            ]
          : []),
      ];
      return { kind: 'Row', name, panes: [{ id: 'row', label: 'Row', body }] };
    },
  });
}
