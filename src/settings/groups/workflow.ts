import './workflow.css';
import { placeOfId } from '#foundation/records.ts';
import { addButton } from '#foundation/ui/add-button.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renameableLabel, textInput } from '#foundation/ui/fields.ts';
import { orderArrows } from '#foundation/ui/order-arrows.ts';
import { memo } from '#foundation/ui/parts.ts';
import { keepUnderPointer } from '#foundation/ui/under-pointer.ts';
import type { Stage } from '#plan/document/task-types.ts';
import { stagesOn } from '#plan/settings/test-features.ts';
import { settingsCard } from '#settings/settings-card.ts';
import type { SettingsContext, SettingsGroup } from '#settings/settings-groups.ts';
import type { PlanStore } from '#store/plan-store.ts';

const meanings = {
  done: 'finishes the task',
  waiting: 'asks who you are waiting on',
};

function stageRow(
  { store }: SettingsContext,
  { id, label, hue, means }: Stage,
  at: number,
  count: number,
): HTMLElement {
  return buildElement(
    'div',
    { class: 'gs-stage wrap-row', dataset: { record: `stage:${id}` } },
    buildElement('span', { class: 'gs-stage-dot', style: { '--hue': hue } }),
    renameableLabel(label, 'gs-stage-name', (name) => store.updateStage(id, { label: name })),
    makeSpan('gs-stage-means', means && meanings[means]),
    orderArrows(label, at, count, (step) => store.moveStage(id, placeOfId(store.stages, id) + step)),
    confirmButton({
      label: 'Delete',
      name: `Delete ${label}`,
      confirm: 'Remove it',
      key: `stage:${id}`,
      title:
        'Anything in this status is left with no status. Nothing is deleted and nothing is moved into another column on your behalf.',
      onConfirm: () => store.deleteStage(id),
    }),
  );
}

// The element is kept through redraws, so the typed text stays when another status changes.
const newStageRow = memo(
  () => 'new',
  (store: PlanStore): HTMLElement => {
    const field = textInput('Another status — Blocked, Scheduled, Shipped…');
    field.ariaLabel = 'New status';
    const add = () => {
      // This step between hues keeps the colours distinct, however many there are.
      const hue = (store.stages.length * 67) % 360;
      keepUnderPointer(field, () => {
        if (store.addStage(field.value, hue)) field.value = '';
      });
    };
    return makeDiv('gs-stage wrap-row', field, addButton(field, add, 'Add status'));
  },
);

/** The statuses that a task can have. */
export const workflowGroup: SettingsGroup = {
  id: 'stages',
  section: 'tasks',
  label: 'Workflow',
  isOffered: stagesOn,
  summary: ({ store }) => store.stages.map(({ label }) => label).join(' · '),
  body(context) {
    const stages = context.store.stages;
    return settingsCard(
      stages.map((stage, at) => stageRow(context, stage, at, stages.length)),
      newStageRow(context.store),
    );
  },
};
