import './new-list.css';
import { boardPieces } from '#boards/board-pieces.ts';
import { listLinksEditor, saveListLinks } from '#boards/linked/list-links.ts';
import { folderPaths } from '#boards/settings/board-folder-select.ts';
import { taskDefaultsPicker } from '#boards/settings/task-defaults.ts';
import { Trigger, track } from '#foundation/signals.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { showFieldError, textInput } from '#foundation/ui/fields.ts';
import { iconFold } from '#foundation/ui/icon-fold.ts';
import { effect } from '#foundation/ui/parts.ts';
import { selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { bandSlot, defaultLaneNames, mainSlot, notesSlot } from '#plan/boards/lanes.ts';
import { nameTaken, nameTakenMessage } from '#plan/document/names.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import type { PageContext } from '#shell/page-builders.ts';
import type { ListShape } from '#store/list-shape.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { keepNewListName, type NewListDraft, newListDraft, resetNewListDraft } from './new-list-draft.ts';

const sampleTitle = 'Sample task — rename me or tick me off';

const shapes: readonly { id: ListShape; label: string }[] = [
  { id: 'list', label: 'List' },
  { id: 'kanban', label: 'Kanban' },
];

/** Creates the list from the form, with an example task. Returns its id. */
export function createNewList(store: PlanStore, draft: NewListDraft): string {
  const { name, shape, glyph, hue, folderId, isKeptOut, taskDefaults, links } = draft;
  return store.batch('Added a list', () => {
    const { id } = store.addList(name.trim(), {
      pillarId: links.pillars[0],
      glyph,
      hue,
      folderId,
      excludeFromViews: isKeptOut,
      taskDefaults,
      laneNames: defaultLaneNames,
    });
    store.setBoardShape('list', id, shape);
    const task = store.addTask(sampleTitle);
    store.moveTaskToList(task.id, id);
    const [first] = store.lanesIn('list', id, mainSlot);
    if (first) store.setTaskLane(task.id, first.id);
    store.setBoardBand('list', id, bandSlot, false);
    store.setBoardBand('list', id, notesSlot, false);
    saveListLinks(store, id, links);
    return id;
  });
}

function shapeButton(shape: (typeof shapes)[number], isOn: boolean, onPick: () => void): HTMLElement {
  const sketch = buildElement('span', { class: `nl-sketch is-${shape.id}`, 'aria-hidden': 'true' });
  sketch.append(...[1, 2, 3].map(() => makeSpan('')));
  const button = makeButton(isOn ? 'mini-btn nl-shape on' : 'mini-btn nl-shape', onPick, sketch, shape.label);
  button.ariaPressed = String(isOn);
  return button;
}

/** The settings of the new list, other than its name. */
function fields(
  store: PlanStore,
  draft: NewListDraft,
  change: (changes: Partial<NewListDraft>) => void,
): Child[] {
  const { data } = store;
  const folders = folderPaths(data);
  return [
    settingsRow(
      'Icon',
      iconFold({
        label: draft.glyph ? 'Change' : 'Pick an icon',
        title: 'An icon and a color, so you know it at a glance',
        value: draft.glyph,
        hue: draft.hue,
        isOpen: draft.areIconsOpen,
        onToggle: () => change({ areIconsOpen: !draft.areIconsOpen }),
        onPick: (glyph) => change({ glyph }),
        onHue: (hue) => change({ hue: hue ?? undefined }),
      }),
      { wide: true },
    ),
    boardPieces.gtasksListPicker &&
      settingsRow(
        'Sync with Google Tasks list',
        boardPieces.gtasksListPicker(store, draft.gtasksList, (gtasksList) => change({ gtasksList })),
      ),
    folders.length > 0 &&
      selectRow('Folder', draft.folderId ?? '', [{ id: '', label: 'No folder' }, ...folders], (id) =>
        change({ folderId: id || undefined }),
      ),
    settingsRow(
      'Shape',
      makeDiv(
        'nl-shapes',
        shapes.map((shape) =>
          shapeButton(shape, shape.id === draft.shape, () => change({ shape: shape.id })),
        ),
      ),
    ),
    switchRow({
      label: 'Show in Today, The week, All tasks and All notes',
      on: !draft.isKeptOut,
      flip: () => change({ isKeptOut: !draft.isKeptOut }),
    }),
    settingsRow(
      'New tasks start as',
      taskDefaultsPicker(data, draft.taskDefaults, (changes) => {
        assignChanges(draft.taskDefaults, changes);
        change({});
      }),
      { wide: true },
    ),
    settingsRow(
      'Linked to',
      listLinksEditor(store, draft.links, (links) => change({ links })),
      { wide: true },
    ),
  ];
}

// Shared by all redraws of the page, because the window for choosing links can stay open while the page behind it is
// redrawn.
const choosing = new Trigger();

/** The page for creating a list. */
export function renderNewListPage({ store, go }: PageContext): HTMLElement {
  const draft = newListDraft();
  let isMade = false;

  const name = textInput('Errands, Reading, Someday…', draft.name);
  name.classList.add('nl-name');
  name.ariaLabel = 'Name';
  name.autofocus = true;
  name.addEventListener('input', () => {
    draft.name = name.value;
    keepNewListName(name.value);
  });
  const make = () => {
    if (isMade) return;
    if (!draft.name.trim()) {
      name.focus();
      return;
    }
    if (nameTaken(store.data, 'board', draft.name)) {
      showFieldError(name, nameTakenMessage('board', draft.name));
      return;
    }
    isMade = true;
    const id = createNewList(store, draft);
    resetNewListDraft();
    if (draft.gtasksList) {
      store.setGtaskList('list', id, draft.gtasksList);
      boardPieces.syncGtasksBoard?.(store, 'list', id);
    }
    go('list', id);
  };
  name.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    make();
  });
  const create = makeButton('mini-btn is-main', make, 'Create list');
  // The name keeps the focus, so that the person can correct it at once.
  create.addEventListener('mousedown', (event) => event.preventDefault());
  const close = () => {
    resetNewListDraft();
    if (history.length > 1) history.back();
    else go('today');
  };

  const rows = makeDiv('nl-rows');
  const change = (changes: Partial<NewListDraft>) => {
    Object.assign(draft, changes);
    choosing.note();
  };
  effect(rows, () => {
    track(choosing);
    setChildren(rows, fields(store, draft, change));
  });
  if (!draft.isOpened) {
    draft.isOpened = true;
    queueMicrotask(() => name.select());
  }
  return makeDiv(
    'view new-list',
    buildElement('h1', { class: 'page-title' }, 'New list'),
    makeDiv('nl-card', buildElement('label', { class: 'nl-label' }, 'Name', name), rows),
    makeDiv('nl-foot', create, makeButton('mini-btn', close, 'Close')),
  );
}
