import '#foundation/ui/row-menu.css';
import './assignee-picker.css';
import { searchForm } from '#foundation/text-match.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSign,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { openFloating } from '#foundation/ui/floating.ts';
import { moveFocus } from '#foundation/ui/focus.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { assigneeNameMax, cleanAssigneeName } from '#plan/document/assignees.ts';
import type { CustomAssignee } from '#plan/document/settings-types.ts';
import { assigneeFace } from './assignee-face.ts';
import type { AssigneeOption } from './assignee-options.ts';

/** The choices of the picker, and what happens with the picked one. */
export interface AssigneePicker {
  /** The current assignee. */
  value: AssigneeOption | undefined;
  /** The people on the shared list. */
  people: readonly AssigneeOption[];
  customs: readonly AssigneeOption[];
  /** The person's own custom assignees that aren't on the shared list yet. */
  others: readonly AssigneeOption[];
  canCreate: boolean;
  editable: boolean;
  /** Called with undefined to remove the assignee. */
  set: (ref: string | undefined, adds?: CustomAssignee) => void;
  /** Opens the editor for a new custom assignee with the typed name. */
  create: (name: string) => void;
}

const narrowest = 300;

/** The button that shows the current assignee and opens the picker. */
export function assigneeField(picker: AssigneePicker): HTMLButtonElement {
  const { value, editable } = picker;
  const name = value?.name ?? 'Nobody';
  const field = makeButton(
    value ? 'cmp-input as-field' : 'cmp-input as-field is-none',
    () => openAssigneePicker(field, picker),
    value && assigneeFace(value, 20),
    makeSpan('as-field-name one-line', name),
    editable && makeSign('as-caret', '▾'),
  );
  field.ariaLabel = `Assigned to: ${name}`;
  if (editable) field.ariaHasPopup = 'dialog';
  field.disabled = !editable;
  return field;
}

const groupsOf = ({ people, customs, others }: AssigneePicker) =>
  [
    ['People on this list', people],
    ['Custom assignees', customs],
    ['Yours, adds it to this list', others],
  ] as const;

/** Opens the picker beside the anchor, or as a sheet on a phone. */
export function openAssigneePicker(anchor: HTMLElement, picker: AssigneePicker): void {
  const { value, customs, others, canCreate } = picker;
  const isPhone = isPhoneWidth();
  let close = () => {};
  const pick = (option?: AssigneeOption) => {
    close();
    picker.set(option?.ref, option?.adds);
  };
  const create = () => {
    close();
    picker.create(cleanAssigneeName(search.value));
  };

  const row = (option: AssigneeOption) => {
    const isChosen = !option.adds && option.ref === value?.ref;
    return buildElement(
      'button',
      {
        class: isChosen ? 'option row-menu-item as-option on' : 'option row-menu-item as-option',
        type: 'button',
        'aria-current': isChosen && 'true',
        onClick: () => pick(option),
      },
      assigneeFace(option, isPhone ? 26 : 22),
      makeSpan('as-words', option.name, option.sub && makeSpan('row-menu-hint', option.sub)),
    );
  };
  const group = ([label, options]: ReturnType<typeof groupsOf>[number], typed: string): Child => {
    // Many email addresses contain “me” somewhere, so names that begin with the typed text come first.
    const isMeant = ({ name }: AssigneeOption) => searchForm(name).startsWith(typed);
    const found = options
      .filter(({ name, sub = '' }) => [name, sub].some((words) => searchForm(words).includes(typed)))
      .toSorted((one, other) => Number(isMeant(other)) - Number(isMeant(one)));
    return found.length > 0 && [buildElement('h3', { class: 'as-group' }, label), found.map(row)];
  };
  const refresh = () => {
    const typed = searchForm(search.value.trim());
    const groups = groupsOf(picker)
      .map((each) => group(each, typed))
      .filter(Boolean);
    const name = cleanAssigneeName(search.value);
    const isKnown = [...customs, ...others].some(
      (option) => option.name.toLowerCase() === name.toLowerCase(),
    );
    const offersNew = canCreate && name !== '' && !isKnown;
    const nobody = name ? `No one called “${name}”${offersNew ? ' yet' : ''}.` : 'No one to assign yet.';
    setChildren(
      list,
      groups,
      groups.length === 0 && makeDiv('as-nobody', nobody),
      offersNew &&
        makeButton('option row-menu-item as-option is-new', create, `+ New custom assignee “${name}”`),
    );
  };

  const search = textInput('Type a name');
  search.ariaLabel = 'Type a name';
  search.maxLength = assigneeNameMax;
  search.addEventListener('input', refresh);
  search.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    list.querySelector('button')?.click();
  });
  const list = makeDiv('as-list');
  const foot = makeDiv(
    'as-foot',
    canCreate && makeButton('mini-btn', create, '+ New custom assignee'),
    makeButton('mini-btn', () => pick(), 'Nobody'),
  );
  const body = makeDiv('as-pick', search, list, foot);
  body.addEventListener('keydown', (event) => {
    const stops = [search, ...list.querySelectorAll('button')];
    moveFocus(stops, event);
  });
  refresh();

  if (isPhone) {
    const head = buildElement('h2', null, 'Assigned to');
    close = openSheet({ kind: 'as-pick-back', head, body, focus: search });
    return;
  }
  const dialog = buildElement('div', { role: 'dialog', 'aria-label': 'Assigned to' }, body);
  dialog.style.width = `${Math.max(narrowest, anchor.offsetWidth)}px`;
  const { innerWidth } = window;
  // A new width moves the anchor, so the picker closes. A phone's keyboard only changes the height.
  const onResize = () => window.innerWidth !== innerWidth && close();
  window.addEventListener('resize', onResize);
  close = openFloating({
    element: dialog,
    anchor,
    onClose: () => window.removeEventListener('resize', onResize),
  });
  search.focus({ preventScroll: true });
}
