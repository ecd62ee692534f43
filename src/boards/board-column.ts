import './board-column.css';
import { afterTwoFrames } from '#foundation/ui/after-paint.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { drawWaiting } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { placeAmong, sayAloud } from '#foundation/ui/screen-reader.ts';
import { keepUnderPointer } from '#foundation/ui/under-pointer.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { isField } from '#shell/typing.ts';
import { onFocusGone } from './add-field.ts';
import { boardDrafts, editLaneName, laneSettingsToOpen } from './board-state.ts';
import { type ColumnAdd, columnAddName, renderColumnAdders } from './column-adders.ts';

/** The controls in the head of a column that the person has made. */
export interface ColumnLaneControls {
  id: string;
  rename: (name: string) => void;
  /** Moves the column by one place: -1 to the left, 1 to the right. */
  move: (step: -1 | 1) => void;
  remove: () => void;
  canDelete: boolean;
  /** The rule by which the column fills itself, in a word or two. */
  rule?: string | undefined;
  settings?: (anchor: HTMLElement) => void;
}

/** Describes a column to draw. */
export interface BoardColumnSpec {
  id: string;
  label: string;
  rows?: readonly HTMLElement[];
  /** The element that contains the rows, if it is drawn separately. */
  zone?: HTMLElement;
  adds?: readonly ColumnAdd[];
  lane?: ColumnLaneControls | undefined;
  /** Set on a column that exists only while it still has items. The note explains that. */
  holding?: { note: string } | undefined;
  /** Replaces the adders and rows. */
  custom?: HTMLElement;
  /** Draws no heading, only the custom content. */
  headless?: boolean;
}

const noteShownMs = 5_000;

/** The id of the column of a Feed Box, which must differ from those of boards. */
export const feedColumnId = (key: string) => `feed-${key}`;

/** Scrolls the head of a column into view, after the redraw has restored the scroll position. */
function bringIntoSight(element: HTMLElement, then: () => void = () => {}): void {
  afterTwoFrames(() => {
    if (!element.isConnected) return;
    element.closest('.bcol-head')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    then();
  });
}

/**
 * Draws the column that is to open its settings or the field for its name. Out of sight it would not be drawn, and so
 * would not open anything.
 */
export function drawAskedColumn(): void {
  const asked = boardDrafts.laneNameOpen ?? laneSettingsToOpen.asked;
  if (asked === undefined) return;
  drawNow();
  const ids = [asked, feedColumnId(asked)];
  drawWaiting((waiting) => waiting instanceof HTMLElement && ids.includes(waiting.dataset.column ?? ''));
}

/** The name of a column. It is read-only until a double click turns it into a text field. */
function nameField(label: string, { id, rename }: ColumnLaneControls): HTMLInputElement {
  const hint = 'Double-click to rename';
  const field = buildElement('input', {
    class: 'bcol-name',
    type: 'text',
    readOnly: true,
    value: label,
    // For browsers that don't fit fields to their text.
    size: Math.max(label.length, 1),
    title: hint,
    'aria-label': `${label}. ${hint}`,
    autocomplete: 'off',
    spellcheck: 'false',
    enterKeyHint: 'done',
  });
  let isRenamed = false;
  const open = () => {
    field.readOnly = false;
    field.focus({ preventScroll: true });
    field.select();
  };
  const edit = () => {
    if (!field.readOnly) return;
    editLaneName(id);
    open();
  };
  const commit = () => {
    if (field.readOnly) return;
    // The person may already be editing the name of another column.
    if (boardDrafts.laneNameOpen === id) editLaneName(undefined);
    field.readOnly = true;
    field.setSelectionRange(0, 0);
    const name = field.value.trim();
    if (!name || name === label || isRenamed) {
      field.value = label;
      return;
    }
    isRenamed = true;
    rename(name);
  };
  field.addEventListener('dblclick', edit);
  field.addEventListener('input', () => {
    boardDrafts.laneNameText = field.value;
  });
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    if (field.readOnly) edit();
    else {
      commit();
      // If the name was changed, the column is redrawn and its new name has the focus. On a touch screen, that would
      // open the column's buttons over its first row, and the last one looks as if it closed them.
      if (!isRenamed || matchMedia('(pointer: coarse)').matches) field.blur();
    }
  });
  takeEscape(field, () => {
    if (field.readOnly) return false;
    field.value = label;
    commit();
    field.blur();
    return true;
  });
  onFocusGone(field, commit);
  if (boardDrafts.laneNameOpen !== id) return field;
  const { laneNameText: typed } = boardDrafts;
  field.readOnly = false;
  field.value = typed ?? label;
  queueMicrotask(() => {
    if (!field.isConnected || document.activeElement === field) return;
    // If the person is writing in another field by now, this one has been left.
    if (isField(document.activeElement)) {
      commit();
      return;
    }
    open();
    if (typed !== undefined) field.setSelectionRange(typed.length, typed.length);
  });
  if (typed === undefined) bringIntoSight(field);
  return field;
}

/** A button with a symbol in the head of a column. */
export function headButton(
  className: string,
  title: string,
  onClick: (press: MouseEvent) => void,
  face: string | Node,
) {
  const button = makeButton(`icon-btn ${className}`, onClick, face);
  button.title = title;
  button.ariaLabel = title;
  return button;
}

/** The button that folds a column or opens it again. */
export function foldColumnButton(label: string, isFolded: boolean, flip: () => void): HTMLButtonElement {
  const says = isFolded ? 'Open' : 'Fold';
  const button = makeButton('icon-btn bcol-fold', flip, isFolded ? '▸' : '▾');
  button.title = says;
  button.ariaLabel = `${says} ${label}`;
  button.ariaExpanded = String(!isFolded);
  return button;
}

/** The rule of a column, shown beside its name. If `open` is given, pressing it opens the column's settings. */
export function ruleChip(label: string, rule: string, open?: (anchor: HTMLElement) => void): HTMLElement {
  const face = [buildIcon(iconPaths.bolt, 12), rule !== label && makeSpan('bcol-rule-t one-line', rule)];
  const chip = open ? makeButton('bcol-rule', () => open(chip), face) : makeSpan('bcol-rule', face);
  chip.title = open ? `${rule} · Column Settings` : `Smart column: ${rule}`;
  if (open) chip.ariaLabel = chip.title;
  return chip;
}

/** A button in the head of a column that moves it. It keeps the focus, and screen readers announce the new place. */
export function moveColumnButton(title: string, move: () => void, face: string): HTMLButtonElement {
  const onPress = () => {
    // On a phone, the button itself only gets back to its place below the head when it has the focus again.
    keepUnderPointer(button.closest<HTMLElement>('.bcol-head') ?? button, move);
    sayAloud(() => {
      const column = document.activeElement?.closest('.bcol');
      const columns = column?.parentElement?.querySelectorAll(':scope > .bcol');
      return column && columns && placeAmong([...columns], column);
    });
  };
  const button = headButton('bcol-move', title, onPress, face);
  return button;
}

/** The button in the head of a column that removes it. */
export function removeColumnButton(label: string, remove: () => void): HTMLButtonElement {
  return headButton('bcol-remove', `Remove ${label}. Nothing in it is deleted.`, remove, '×');
}

function laneHead(label: string, lane: ColumnLaneControls): HTMLElement {
  const { id, rule, settings, move, canDelete, remove } = lane;
  const head = buildElement('header', { class: 'bcol-head' }, nameField(label, lane));
  const acts = makeDiv('bcol-acts');
  if (rule && settings) head.append(ruleChip(label, rule, settings));
  if (settings) {
    const title = `${label} Column Settings`;
    const gear = headButton('bcol-gear', title, () => settings(gear), buildIcon(iconPaths.gear, 14));
    acts.append(gear);
    if (laneSettingsToOpen.asked === id) {
      bringIntoSight(head, () => {
        if (laneSettingsToOpen.asked !== id) return;
        laneSettingsToOpen.take();
        settings(head);
      });
    }
  }
  acts.append(
    makeDiv(
      'bcol-more',
      moveColumnButton('Move this column left', () => move(-1), '‹'),
      moveColumnButton('Move this column right', () => move(1), '›'),
      canDelete && removeColumnButton(label, remove),
    ),
  );
  head.append(acts);
  return head;
}

/**
 * The head of a column that only exists until it is empty. It can't be removed, and its button shows the note that
 * explains why.
 */
function holdingHead(label: string, note: string): HTMLElement {
  const line = makeDiv('bcol-note', note);
  line.hidden = true;
  line.role = 'status';
  let timer: ReturnType<typeof setTimeout> | undefined;
  const say = () => {
    line.hidden = false;
    clearTimeout(timer);
    timer = setTimeout(() => {
      line.hidden = true;
    }, noteShownMs);
  };
  return buildElement(
    'header',
    { class: 'bcol-head' },
    buildElement('h2', { class: 'bcol-label' }, label),
    makeDiv('bcol-acts', headButton('bcol-remove', note, say, '×')),
    line,
  );
}

function columnHead({ label, lane, holding }: BoardColumnSpec): HTMLElement {
  if (lane) return laneHead(label, lane);
  if (holding) return holdingHead(label, holding.note);
  return buildElement('header', { class: 'bcol-head' }, buildElement('h2', { class: 'bcol-label' }, label));
}

/** A button in the head of a column that adds something to it. In a narrow column it is only a "+". */
export function headAddButton(word: string, column: string, onClick: () => void): HTMLButtonElement {
  const button = makeButton('bcol-add', onClick, '+', makeSpan('bcol-add-word', ` ${word}`));
  button.title = `Add a ${word.toLowerCase()} here`;
  if (column) button.ariaLabel = columnAddName(word, column);
  return button;
}

/** Copies the buttons for adding items to the head, which stays in sight in long columns. */
function addToHead(head: HTMLElement, adders: HTMLElement, column: string): void {
  const buttons = [...adders.children].flatMap((adder) =>
    adder instanceof HTMLButtonElement ? [{ adder, text: adder.textContent ?? '' }] : [],
  );
  const place = head.querySelector('.bcol-rule') ?? head.firstElementChild;
  place?.after(
    ...buttons.map(({ adder, text }) => {
      const word = text.replace('+ ', '');
      return headAddButton(word, column, () => adder.click());
    }),
  );
}

/** Draws a column with its head, the buttons for adding items, and its rows. All views use this. */
export function renderBoardColumn(spec: BoardColumnSpec, prefix = 'col'): HTMLElement {
  const { id, label, rows = [], zone, adds = [], custom, headless } = spec;
  const column = buildElement('section', {
    class: 'bcol',
    dataset: { column: id, record: `column:${id}` },
    'aria-label': label,
  });
  if (headless) {
    column.append(custom ?? makeDiv(''));
    return column;
  }
  const head = columnHead(spec);
  const body = makeDiv('bcol-body');
  column.append(head, body);
  if (custom) {
    body.append(custom);
    return column;
  }
  if (adds.length) {
    const adders = renderColumnAdders(prefix, id, adds, label);
    body.append(adders);
    addToHead(head, adders, label);
  }
  body.append(zone ?? makeDiv('bcol-rows task-rows', rows));
  column.classList.toggle('is-empty', rows.length === 0);
  return column;
}
