import { opensAddField, renderAddField } from '#boards/add-field.ts';
import { closeAnchoredPop, openAnchoredPop, openPopSheet } from '#boards/anchored-pop.ts';
import { openDeleteSheet } from '#boards/delete-sheet.ts';
import { latest } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import type { SomedayColumn } from '#plan/document/settings-types.ts';
import { somedayLayout } from '#plan/goals/someday-groups.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openAdder } from './page-state.ts';

const longestName = 40;
const adderPlace = 'column';
const settingsWidth = 240;

/** The button that adds a column, or the open field for its name. */
export function renderColumnAdder(store: PlanStore): HTMLElement {
  const open = openAdder.value;
  if (open?.place !== adderPlace) {
    const start = () => {
      openAdder.value = { place: adderPlace, text: '' };
    };
    const isList = somedayLayout(store.data).show === 'list';
    return opensAddField(makeButton('add-btn', start, isList ? '+ Segment' : '+ Column'), adderPlace);
  }
  const field = renderAddField({
    place: adderPlace,
    placeholder: 'Name the column',
    text: open.text,
    onType: (text) => {
      open.text = text;
    },
    onFinish(name) {
      openAdder.value = undefined;
      if (name) store.addSomedayColumn(name);
    },
  });
  field.maxLength = longestName;
  field.ariaLabel = 'New column name';
  return field;
}

function deleteColumn(store: PlanStore, column: SomedayColumn): void {
  const { columns = [] } = store.somedaySetup();
  const { id, name } = latest(columns, column);
  const others = columns.filter((other) => other.id !== id);
  const count = () => store.somedayColumnGoals(id).length;
  const end = (choice: Parameters<PlanStore['deleteSomedayColumn']>[1]) => {
    store.deleteSomedayColumn(id, choice);
    undoToast(store, 'Column deleted');
  };
  if (others.length === 0 || count() === 0) {
    end({});
    return;
  }
  openDeleteSheet({
    name,
    noun: 'goal',
    count,
    others,
    move: (move) => end({ move }),
    remove: () => end({ remove: true }),
    empty: () => end({}),
  });
}

/** Opens the settings of a column: its name, its place, and the button that deletes it. */
export function openSomedayColumnSettings(
  anchor: HTMLElement,
  store: PlanStore,
  column: SomedayColumn,
): void {
  const { id, name } = column;
  const columns = store.somedaySetup().columns ?? [];
  const at = columns.findIndex((each) => each.id === id);
  const field = textInput('', name);
  field.maxLength = longestName;
  field.ariaLabel = 'Column name';
  // Removing the field when the popover closes fires `blur` again. The name must be saved only once.
  let known = name;
  const rename = () => {
    const typed = field.value.trim();
    if (!typed || typed === known) return;
    known = typed;
    store.renameSomedayColumn(id, typed);
  };
  field.addEventListener('blur', rename);
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    rename();
    closeAnchoredPop();
  });
  takeEscape(field, () => {
    field.value = known;
    return false;
  });

  const then = (run: () => void) => () => {
    rename();
    closeAnchoredPop();
    run();
  };
  const move = (label: string, step: -1 | 1, isPossible: boolean) => {
    const button = makeButton(
      'mini-btn',
      then(() => store.moveSomedayColumn(id, step)),
      label,
    );
    button.disabled = !isPossible;
    return button;
  };
  const isPhone = isPhoneWidth();
  const box = makeDiv(
    'someday-settings',
    buildElement('label', { class: 'pop-field' }, makeDiv('pop-label', 'Rename'), field),
    move('← Move left', -1, at > 0),
    move('Move right →', 1, at < columns.length - 1),
    makeButton(
      'mini-btn is-danger',
      then(() => deleteColumn(store, column)),
      'Delete column',
    ),
    isPhone &&
      makeButton(
        'mini-btn is-main',
        then(() => {}),
        'Close',
      ),
  );
  if (isPhone) openPopSheet(box);
  else openAnchoredPop(anchor, box, settingsWidth);
  box.ariaLabel = `${name} Column Settings`;
}
