import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { type MoveDirection, sortMoveIndex } from '#foundation/ui/drop-targets.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { iconFold } from '#foundation/ui/icon-fold.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { recordRow } from '#foundation/ui/setting-rows.ts';
import { closeSideWindow, openSideWindow, type SidePane, settingsRow } from '#foundation/ui/side-window.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarOrderGroup } from '#plan/goals/pillar-columns.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { pillarLook } from './pillar-card.ts';

/** The key of the side window with the settings of a pillar. */
export const pillarSettingsKey = (id: string): string => `pillar:${id}`;

function nameRow(store: PlanStore, { id, name }: Pillar): HTMLElement {
  const field = textInput('Name', name);
  field.ariaLabel = 'Name';
  field.addEventListener('change', () => {
    const typed = field.value.trim();
    if (!typed || typed === name) {
      field.value = name;
      return;
    }
    store.renamePillar(id, typed);
  });
  return settingsRow('Name', field);
}

function groupRow(store: PlanStore, { id, groupId }: Pillar): HTMLElement | undefined {
  const groups = store.data.settings.pillarGroups ?? [];
  if (groups.length === 0) return undefined;
  const choices = groups.map((group) => ({ id: group.id, label: group.name }));
  return recordRow('Group', groupId, 'No group', choices, (picked) => store.setPillarGroup(id, picked));
}

const moves: readonly [direction: MoveDirection, label: string][] = [
  ['top', 'Move to top'],
  ['up', 'Move up'],
  ['down', 'Move down'],
];

function orderRow(store: PlanStore, { id }: Pillar): HTMLElement | undefined {
  const ids = pillarOrderGroup(store.data, id);
  if (ids.length < 2) return undefined;
  const buttons = moves.map(([direction, label]) => {
    const index = sortMoveIndex(ids.indexOf(id), ids.length, direction);
    const button = makeButton(
      'mini-btn',
      () => {
        if (index === undefined) return;
        store.reorderPillar(ids, id, index);
      },
      label,
    );
    button.disabled = index === undefined;
    return button;
  });
  return settingsRow('Order', makeDiv('pillar-moves', buttons));
}

/** Explains what happens to the items of a pillar when it is deleted. */
function fateOfItems(store: PlanStore, id: string): string {
  const hasVisions = store.data.pillarVisions.some(({ pillarId }) => pillarId === id);
  const stays = 'Its tasks, lists and habits stay.';
  // The reason for the refusal already says what to do with the visions.
  const isRefused = store.canDeletePillar(id) !== null;
  return hasVisions && !isRefused ? `${stays} Its visions are deleted with it.` : stays;
}

function deleteRows(store: PlanStore, { id, name }: Pillar, onDeleted: () => void): HTMLElement[] {
  const fate = fateOfItems(store, id);
  const row = settingsRow(
    'Delete this pillar',
    confirmButton({
      label: 'Delete pillar',
      confirm: `Delete ${name}`,
      title: `Delete ${name}. ${fate}`,
      guard: () => store.canDeletePillar(id),
      onConfirm() {
        closeSideWindow();
        store.deletePillar(id);
        onDeleted();
        undoToast(store, 'Deleted');
      },
    }),
  );
  // The explanation is also shown as text, because a touch screen shows no tooltips.
  return [row, makeDiv('pillar-fate', fate)];
}

/** Opens the settings of a pillar in the side window. */
export function openPillarSettings(store: PlanStore, id: string, onDeleted: () => void): void {
  openSideWindow({
    key: pillarSettingsKey(id),
    draw() {
      const pillar = pillarById(store.data, id);
      if (!pillar) return undefined;
      const isIconOpen = ownSignal('icon', false);
      const icon = iconFold({
        ...pillarLook(store, pillar),
        label: 'Pick an icon and color',
        isOpen: isIconOpen.value,
        onToggle() {
          isIconOpen.value = !isIconOpen.value;
        },
      });
      const panes: SidePane[] = [
        {
          id: 'general',
          label: 'General',
          body: [
            nameRow(store, pillar),
            settingsRow('Icon and color', icon, { wide: true }),
            groupRow(store, pillar),
            orderRow(store, pillar),
          ],
        },
        { id: 'delete', label: 'Delete', danger: true, body: deleteRows(store, pillar, onDeleted) },
      ];
      return {
        kind: 'Pillar',
        name: pillar.name,
        glyph: pillar.glyph ? renderGlyph(pillar.glyph, pillarColor(store.data, pillar), 24) : undefined,
        panes,
      };
    },
  });
}
