import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { storeAsWritten } from '#foundation/ui/fields.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { SharedTaskData } from '#plan/sharing/shared-data.ts';
import { impactLevels } from '#plan/tasks/impact.ts';
import { sharedTaskAssigneeField } from '#sharing/people/assignee-fields.ts';
import { settledField } from '#tasks/settled-field.ts';
import { showOthersWords } from '#tasks/shared-words.ts';
import { typedSince } from '#tasks/window/item-window.ts';

/** The details of a shared task besides its name. */
type SharedTaskDetails = Pick<
  SharedTaskData,
  'scheduledFor' | 'scheduledStart' | 'deadline' | 'impact' | 'starred' | 'assignee' | 'note'
>;

interface DetailOptions {
  data: Partial<SharedTaskDetails>;
  readOnly?: boolean;
  /** Whether there is a field for the assignee. */
  showsAssignee: boolean;
  /** The notes of an existing task, which others can change, too. Undefined if it was deleted. */
  noteNow?: () => string | undefined;
  /** Whether the notes have words that the person was not allowed to write. They can still be copied. */
  hasRefusedNote?: boolean;
  /**
   * Called when the person has changed a field, and for notes while they are being typed. `seen` has the previous
   * values, so that changes by others can be merged.
   */
  set: (changes: Partial<SharedTaskDetails>, seen?: Partial<SharedTaskDetails>) => void;
}

const yesOrNo = [
  { id: 'yes', label: 'Yes' },
  { id: 'no', label: 'No' },
] as const;

/** The field for the assignee. It shows the latest choice. */
function assigneeControl(
  engine: ShareEngine,
  shareId: string,
  { data, readOnly = false, set }: DetailOptions,
): HTMLElement {
  const assignee = new Signal(data.assignee);
  return followedDiv('shared-assignee', () => [
    sharedTaskAssigneeField(engine, shareId, {
      ref: assignee.value,
      editable: !readOnly,
      set(picked) {
        assignee.value = picked ?? null;
        set({ assignee: assignee.value });
      },
    }),
  ]);
}

/** The fields for all details of a shared task except its name. */
export function sharedTaskDetails(engine: ShareEngine, shareId: string, options: DetailOptions): HTMLElement {
  const { data, readOnly = false, showsAssignee, noteNow, set } = options;
  const notes = buildElement('textarea', {
    class: 'cmp-input',
    rows: 4,
    placeholder: !readOnly && 'Notes',
    'aria-label': 'Notes',
    defaultValue: data.note ?? '',
  });
  storeAsWritten(notes, () => {
    const before = notes.defaultValue;
    const note = typedSince(notes);
    if (note !== undefined) set({ note }, { note: before });
  });
  if (noteNow) showOthersWords(notes, noteNow);
  // For a new task, the choices begin with the one that it has at first.
  const inOrder = <Choice>(choices: readonly Choice[]) => (noteNow ? choices : choices.toReversed());
  const rows = makeDiv(
    'sw-rows',
    settingsRow(
      'Scheduled',
      makeDiv(
        'shared-when',
        settledField('date', data.scheduledFor, 'Scheduled', (scheduledFor) => set({ scheduledFor })),
        settledField('time', data.scheduledStart, 'Start time', (scheduledStart) => set({ scheduledStart })),
      ),
    ),
    settingsRow(
      'Deadline',
      settledField('date', data.deadline, 'Deadline', (deadline) => set({ deadline })),
    ),
    settingsRow(
      'Impact',
      selectControl('Impact', data.impact ?? 'low', inOrder(impactLevels), (impact) => set({ impact })),
    ),
    settingsRow(
      'Priority Pin',
      selectControl('Priority Pin', data.starred ? 'yes' : 'no', inOrder(yesOrNo), (picked) =>
        set({ starred: picked === 'yes' }),
      ),
    ),
    showsAssignee && settingsRow('Assigned to', assigneeControl(engine, shareId, options)),
    settingsRow('Notes', notes, { wide: true }),
  );
  if (readOnly) {
    for (const field of rows.querySelectorAll<HTMLInputElement>('input, select, textarea')) {
      field.disabled = true;
    }
    notes.readOnly = options.hasRefusedNote ?? false;
    notes.disabled = !notes.readOnly;
  }
  return rows;
}
